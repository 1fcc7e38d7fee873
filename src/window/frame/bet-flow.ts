import { traffic } from '../casino/traffic.ts';
import type { GameCode } from '../code/surface.ts';
import type { BetFlow } from '../games/kit/desk.ts';
import type { AdvancedRules } from '../games/kit/loops/run-screen.ts';

export type ScriptFlow = Pick<GameCode, 'isActive' | 'isSequential' | 'claimFlowPlan' | 'releaseFlowPlan'>;

export interface BetFlowOptions {
  /** What the player has set in the game. Undefined until the game has loaded. */
  readonly rules: () => Pick<AdvancedRules, 'isOpen' | 'hasLimit' | 'movesStake'> | undefined;
  readonly isTurbo: () => boolean;
  readonly script: () => ScriptFlow | undefined;
}

/** Adds the functions that only other scripts on the page use. */
export interface PageBetFlow extends BetFlow {
  isBetRequest(
    input: string | { url?: string; method?: string; body?: unknown },
    init?: BetRequestInit,
  ): boolean;
  /** Does nothing: bets in flight must stay counted. Other scripts may still call it. */
  reset(): void;
}

interface BetRequestInit {
  readonly method?: string;
  readonly body?: unknown;
}

/**
 * Decides whether a bet may start now. In turbo mode, bets overlap. They go one at a time without turbo, when
 * a rule needs each result, or when a script wants it.
 */
export function createBetFlow({ rules, isTurbo, script }: BetFlowOptions): PageBetFlow {
  let entered = 0;
  /** The open bet was sent under a rule that needs its result, so no other bet may start beside it. */
  let isAlone = false;

  function isAdvancedActive(): boolean {
    const set = rules();
    return set?.isOpen() === true && (set.hasLimit() || set.movesStake());
  }

  /** Stop on Win and Stop on Loss apply on every tab, but not while a script plays. */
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
