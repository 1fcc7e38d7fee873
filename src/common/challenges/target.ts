import type { ChallengeGame, ChallengeTarget, VerifiedChallengeState } from './challenge.ts';
import { DEFAULT_MAX_AGE_MS } from './derive.ts';
import type { ChallengeRuleConfig } from './rule.ts';
import { parseGameRules } from './rules/parse.ts';
import { readTime } from './text.ts';

/** One game of a challenge, by the rules with which somebody began to play it. */
export interface PlayedGame {
  readonly sessionId: string;
  /** 1 to 3. */
  readonly index: number;
  readonly config: ChallengeRuleConfig;
}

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

/** Why no further bet may be placed on a game, in a word; null: it is on, as it was. */
export function whyOver(
  { sessionId, index, config }: PlayedGame,
  state: VerifiedChallengeState,
  now: number,
): 'feed-lost' | 'challenge-over' | 'game-over' | 'challenge-changed' | null {
  if (!isWithin(state.updatedAt, FRESH_MS, now)) return 'feed-lost';
  if (state.sessionId !== sessionId || state.phase === 'ended') return 'challenge-over';
  const game = state.games.find((one) => one.index === index);
  if (game && (game.finished || (game.winners ?? 0) >= game.capacity)) return 'game-over';
  const target = getAutomationTarget(state, now, { isPlaying: true });
  const isSame = target?.index === index && JSON.stringify(target.config) === JSON.stringify(config);
  return isSame ? null : 'challenge-changed';
}
