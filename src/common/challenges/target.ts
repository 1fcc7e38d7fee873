import type { ChallengeGame, ChallengeTarget, VerifiedChallengeState } from './challenge.ts';
import { DEFAULT_MAX_AGE_MS } from './derive.ts';
import type { ChallengeRuleConfig } from './rule.ts';
import { parseGameRules } from './rules/parse.ts';
import { readTime } from './text.ts';

/** A state that was verified longer ago is no ground to bet on. */
export const FRESH_MS = 30_000;

export function isWithin(time: string | null | undefined, ms: number, now: number): boolean {
  const at = readTime(time);
  return at !== null && at <= now && now - at <= ms;
}

/** The rules of a game, read anew from its text: what a record says of itself isn't relied on. */
export function getConfig(game: ChallengeGame | null): ChallengeRuleConfig | null {
  if (!game || game.reviewReasons.length > 0) return null;
  const { config, reasons } = parseGameRules(game);
  return reasons.length > 0 ? null : config;
}

/**
 * The game that may be played now. An error of the feed keeps a new run from starting; a run that is under way
 * goes on for as long as the last good state is fresh (`isPlaying`).
 */
export function getAutomationTarget(
  state: VerifiedChallengeState | null,
  now: number,
  { isPlaying = false } = {},
): ChallengeTarget | null {
  if (state?.phase !== 'active' || state.reviewReasons.length > 0 || !state.sessionId) return null;
  if (state.error !== null && !isPlaying) return null;
  const deadline = readTime(state.deadlineAt);
  if (state.deadlineAt !== null && (deadline === null || now >= deadline)) return null;
  if (!isWithin(state.startMessageAt, DEFAULT_MAX_AGE_MS, now) || !isWithin(state.updatedAt, FRESH_MS, now)) {
    return null;
  }
  const game = state.activeGame;
  if (!game || game.finished || game.pending || game.index !== state.activeGameIndex) return null;
  if ((game.winners ?? 0) >= game.capacity) return null;
  const config = getConfig(game);
  return config && { index: game.index, gameId: config.game, config };
}
