import { traffic } from '../casino/traffic.ts';
import type { GameCode } from '../code/surface.ts';
import type { BetFlow } from '../games/kit/desk.ts';
import type { AdvancedRules } from '../games/kit/loops/run-screen.ts';

/** A user script that drives the page has its own say in when a round may open. */
export type ScriptFlow = Pick<GameCode, 'isActive' | 'isSequential' | 'claimFlowPlan' | 'releaseFlowPlan'>;

export interface BetFlowOptions {
  /** What the player has set in the game of the window, once there is one. */
  readonly rules: () => Pick<AdvancedRules, 'isOpen' | 'hasLimit' | 'movesStake'> | undefined;
  readonly isTurbo: () => boolean;
  readonly script: () => ScriptFlow | undefined;
}

/** As the page publishes it: with what other scripts on it may ask, and our own loops need not. */
export interface PageBetFlow extends BetFlow {
  isBetRequest(
    input: string | { url?: string; method?: string; body?: unknown },
    init?: BetRequestInit,
  ): boolean;
  /** Kept for its callers: what is on its way stays counted. */
  reset(): void;
}

interface BetRequestInit {
  readonly method?: string;
  readonly body?: unknown;
}

/**
 * Decides for every bet whether it may start now. Bets overlap freely in turbo mode; they go one at a time
 * when an Advanced rule needs each result, when turbo is off, or when a script asks for it.
 */
export function createBetFlow({ rules, isTurbo, script }: BetFlowOptions): PageBetFlow {
  let entered = 0;
  /** The bet on its way decides about the next one, whatever its player sets meanwhile. */
  let isAlone = false;

  function isAdvancedActive(): boolean {
    const set = rules();
    return set?.isOpen() === true && (set.hasLimit() || set.movesStake());
  }

  /** The limits hold whatever tab is shown, but rest while a script plays. */
  function needsEachResult(): boolean {
    const host = script();
    if (host?.isActive()) return host.isSequential();
    return rules()?.hasLimit() === true || isAdvancedActive();
  }

  return {
    isAdvancedActive,
    needsEachResult,
    isBetRequest,
    tryEnter({ continuation = false } = {}) {
      const host = script();
      const isScripted = host?.isActive() ?? false;
      const decides = needsEachResult();
      const mustBeAlone = decides || (entered > 0 && isAlone) || (!isScripted && !isTurbo());
      if (entered >= (mustBeAlone ? 1 : traffic.room)) return false;
      if (!continuation && isScripted && !host?.claimFlowPlan()) return false;
      entered += 1;
      isAlone = decides;
      return true;
    },
    leave() {
      entered = Math.max(0, entered - 1);
      script()?.releaseFlowPlan();
    },
    reset() {},
  };
}

const BET_FIELDS =
  /\bmutation\s+\w*Bet\b|diceRoll|slotsTomeOfLifeBet|flipBet|limboBet|drillBet|rockPaperScissorsBet|kenoBet|diamonds/i;

/** Whether a request places a bet, told by its address and its text alone. */
export function isBetRequest(
  input: string | { url?: string; method?: string; body?: unknown },
  init: BetRequestInit = {},
): boolean {
  const request = typeof input === 'string' ? { url: input } : input;
  const url = request.url ?? '';
  if ((init.method ?? request.method ?? 'GET').toUpperCase() !== 'POST') return false;
  if (/\/_api\/casino\//i.test(url) && /\/(bet|roll|spin|autobet)/i.test(url)) return true;
  if (!/\/_api\/graphql/i.test(url)) return false;
  const body = init.body ?? request.body;
  const text = typeof body === 'string' || body instanceof URLSearchParams ? String(body) : '';
  return !/UserBalances|CurrencyConfiguration|claimFaucet/i.test(text) && BET_FIELDS.test(text);
}
