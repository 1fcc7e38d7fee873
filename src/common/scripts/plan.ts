import { type Fields, fieldsOf, isRecord } from '../json.ts';
import { unitsToText } from '../money/decimal.ts';
import { cryptoValue, type MoneyContext, type MoneyValue, resolveAmount } from '../money/stake.ts';
import { isAmount, withoutNoise } from '../money/wallet.ts';
import { mergeSettings, validateAction, validateSettings } from './catalog/checks.ts';
import { ScriptError } from './fault.ts';
import type {
  BetSettings,
  CodePlan,
  Hook,
  Mode,
  RoundAction,
  ScriptDecision,
  ScriptRound,
  StopPlan,
} from './records.ts';

export const STOP_PLAN: StopPlan = Object.freeze({ stop: true });

const DECISION_KEYS = ['amount', 'settings', 'mode', 'speed', 'stop', 'lookupBetIds'];

function invalid(message: string): ScriptError {
  return new ScriptError('invalid-decision', message);
}

/** Reads the answer of a hook. An empty answer changes nothing. */
export function readDecision(answer: unknown, hook: Hook): ScriptDecision {
  if (answer === null || answer === undefined) return {};
  if (!isRecord(answer)) throw invalid(`${hook} must return an object, or nothing.`);
  const unknown = Object.keys(answer).find((key) => !DECISION_KEYS.includes(key));
  if (unknown)
    throw invalid(`${hook} returned "${unknown}". It can only return ${DECISION_KEYS.join(', ')}.`);
  const { amount, settings, mode, speed, stop, lookupBetIds } = answer;
  if (!isAbsentOr(stop, 'boolean')) throw invalid('stop must be true or false.');
  if (!isAbsentOr(lookupBetIds, 'boolean')) throw invalid('lookupBetIds must be true or false.');
  if (settings !== undefined && !isRecord(settings)) throw invalid('settings must be an object.');
  if (amount !== undefined && !isRecord(amount) && !isAmount(amount)) {
    throw invalid('amount must be a number of 0 or more, money.fiat(...) or money.crypto(...).');
  }
  if (speed !== undefined && !(isRecord(speed) && Object.keys(speed).every((key) => key === 'mode'))) {
    throw invalid('speed must be an object with a mode.');
  }
  for (const given of [mode, fieldsOf(speed).mode]) {
    if (given !== undefined && given !== 'slow' && given !== 'fast')
      throw invalid('mode must be slow or fast.');
  }
  return answer;
}

/** Reads the script's action in an open hand. Null: the script leaves it to the game. */
export function readRoundAction(answer: unknown, game: string, round: ScriptRound): RoundAction | null {
  if (answer === null || answer === undefined) return null;
  if (!isRecord(answer)) throw invalid('decideAction must return an action object.');
  const check = validateAction(game, answer);
  if (!check.ok) throw invalid(check.error);
  if (round.availableActions?.includes(check.action.action) === false) {
    throw invalid(`The hand does not offer "${check.action.action}" now.`);
  }
  return check.action;
}

function isAbsentOr(value: unknown, type: string): boolean {
  return value === undefined || typeof value === type;
}

/** Combines two decisions for the same bet. The second one wins. */
export function mergeDecisions(game: string, first: ScriptDecision, second: ScriptDecision): ScriptDecision {
  const settings =
    first.settings && second.settings
      ? mergeSettings(game, first.settings, second.settings)
      : (second.settings ?? first.settings);
  return { ...first, ...second, ...(settings && { settings }) };
}

export interface PlanBase {
  readonly game: string;
  /** Provides the values that the decision leaves out. */
  readonly previous: CodePlan | null;
  readonly money: MoneyContext;
  /** The currency of the run. It can't change before the run ends. Null: not known yet. */
  readonly currency: string | null;
}

/** Turns a decision into a complete plan with an exact stake. */
export function buildPlan(decision: ScriptDecision, { game, previous, money, currency }: PlanBase): CodePlan {
  const given = asMeant(decision.settings ?? {}) as BetSettings;
  const wanted = mergeSettings(game, previous?.settings ?? {}, given);
  const check = validateSettings(game, wanted);
  if (!check.ok) throw invalid(check.error);
  const { settings } = check;
  // Slide has its stakes in the settings. A script must set them: the starter settings are only an example.
  if (game === 'slide' && !wanted.bets) throw invalid('The first decision must contain the bets.');
  const amount = game === 'slide' ? totalOf(settings, money) : toMoney(decision.amount ?? previous?.amount);
  const quote = resolveAmount(amount, money);
  if (currency && quote.currency !== currency) {
    throw new ScriptError(
      'currency-changed',
      'The wallet currency changed. Start a new script run after this round finishes.',
    );
  }
  const mode: Mode = decision.mode ?? decision.speed?.mode ?? previous?.mode ?? 'slow';
  const lookupBetIds = decision.lookupBetIds ?? previous?.lookupBetIds ?? false;
  return { amount, settings, mode, speed: { mode }, quote, lookupBetIds };
}

/** Removes rounding errors from the numbers of a script: its 0.1 + 0.2 means 0.3. */
function asMeant(value: unknown): unknown {
  if (typeof value === 'number') return Number.isInteger(value) ? value : withoutNoise(value);
  if (Array.isArray(value)) return value.map(asMeant);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, asMeant(part)]));
}

function toMoney(amount: MoneyValue | number | undefined): MoneyValue {
  if (amount === undefined) {
    const ways = 'return one from beforeBet, or set gameName and amount and use bot.onBet';
    throw invalid(`The first decision must contain an amount: ${ways}.`);
  }
  return typeof amount === 'number' ? cryptoValue(withoutNoise(amount)) : amount;
}

/** Each slide placement has its own stake. Returns their exact sum. */
function totalOf({ bets }: Fields, money: MoneyContext): MoneyValue {
  const placements = bets as readonly { readonly amount: number }[];
  const quotes = placements.map(({ amount }) => resolveAmount(toMoney(amount), money));
  const atoms = quotes.reduce((sum, quote) => sum + BigInt(quote.atoms), 0n);
  return cryptoValue(unitsToText(atoms, quotes[0]!.precision));
}
