import type { ChallengeGame, ChallengeTarget, VerifiedChallengeState } from './challenge.ts';
import { DEFAULT_MAX_AGE_MS } from './derive.ts';
import type { ChallengeRuleConfig } from './rule.ts';
import { parseGameRules } from './rules/parse.ts';
import { readTime } from './text.ts';

/** A game of a challenge, with the rules that it had when the run started. */
export interface PlayedGame {
  readonly sessionId: string;
  /** 1 to 3. */
  readonly index: number;
  readonly config: ChallengeRuleConfig;
}

/** No bet may be placed if the last verified state is older than this. */
export const FRESH_MS = 30_000;

export function isWithin(time: string | null | undefined, ms: number, now: number): boolean {
  const at = readTime(time);
  return at !== null && at <= now && now - at <= ms;
}

/** Reads the rules from the game's text, as `config` may be wrong. Null: a person must read them. */
export function getConfig(game: ChallengeGame | null): ChallengeRuleConfig | null {
  if (!game || game.reviewReasons.length > 0) return null;
  const { config, reasons } = parseGameRules(game);
  return reasons.length > 0 ? null : config;
}

/**
 * Returns the game that may be played now. If the feed has an error, no new run may start. A current run
 * (`isPlaying`) goes on while the last verified state is fresh.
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

/** Returns why no further bet may be placed on a game. Null: it can still be played by the same rules. */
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
