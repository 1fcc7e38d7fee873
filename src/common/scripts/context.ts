/*
 * Builds the picture of a run that a script can ask for, from the page, the plans, the tally and
 * the current round. Page details that are missing get defaults, and the user name and the list of
 * channels are cut to a maximum length. Before the first plan, the settings are empty and the mode
 * is slow.
 */
import type { GameId } from '../games.ts';
import { isRecord } from '../json.ts';
import { fiatValue } from '../money/stake.ts';
import type { PlanQueue } from './plan-queue.ts';
import type { PageContext, ScriptContext, ScriptRound } from './records.ts';
import type { RunTally } from './results.ts';

const MAX_CHANNELS = 32;
const MAX_USERNAME = 200;
const STANDARD_BET = fiatValue('0.01', 'USD');

export interface RunFacts {
  readonly game: GameId;
  readonly page: PageContext;
  readonly plans: PlanQueue;
  readonly tally: RunTally;
  readonly round: ScriptRound | null;
  readonly isStopping: boolean;
}

/** Returns what a script is told whenever it is asked. */
export function describeRun({ game, page, plans, tally, round, isStopping }: RunFacts): ScriptContext {
  // An empty currency in the plans also falls back to that of the page, which is why this is no ??
  // operator.
  const currency = plans.currency || currencyOf(page);
  const { settings = {}, mode = 'slow' } = plans.latest ?? {};
  const { balance = null, chatChannels = [] } = page;
  // A balance in another currency is withheld as null, so that its amount is not taken for one in
  // the currency of the run.
  const isOwnBalance = isRecord(balance) && String(balance.currency).toLowerCase() === currency;
  return {
    apiVersion: 1,
    game,
    currency,
    fiatCurrency: page.fiatCurrency ?? 'USD',
    baseBet: plans.baseBet ?? STANDARD_BET,
    balance: isOwnBalance ? balance : null,
    run: tally.read(plans),
    lastBet: tally.lastBet,
    round,
    settings,
    mode,
    speed: { mode },
    stopping: isStopping,
    username: (page.username ?? '').slice(0, MAX_USERNAME),
    minBetSize: page.minBetSize ?? null,
    currencyPrecision: page.currencyPrecision ?? 8,
    conversionRates: page.conversionRates ?? {},
    chatChannels: chatChannels.slice(0, MAX_CHANNELS),
    casinoUrl: page.casinoUrl ?? '',
  };
}

export function currencyOf({ currency = '' }: PageContext): string {
  return currency.toLowerCase();
}
