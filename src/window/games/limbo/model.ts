import { type Fields, fieldsOf, isRecord, textOf } from '../../../common/json.ts';
import { withoutNoise } from '../../../common/money/wallet.ts';
import { outcomeOf } from '../../../common/outcome.ts';
import { normalizeCurrency, parseAmount } from '../../../common/replies.ts';

export interface LimboBetSpec {
  readonly currency: string;
  /** The stake on each target. */
  readonly amount: number;
  readonly target: number;
  /** Adds a second target to the bet, with the same stake again. */
  readonly extraBet?: boolean;
  readonly extraTarget?: number;
  readonly identifier: string;
}

export type LimboRequest = Pick<LimboBetSpec, 'currency' | 'amount' | 'identifier'> &
  ({ readonly multiplierTarget: number } | { readonly multiplierTargets: readonly number[] });

export interface LimboSettledBet {
  readonly id: string;
  readonly targets: readonly number[];
  /** The multiplier that the casino drew. NaN: the casino doesn't say. */
  readonly result: number;
  /** Whether the result has reached each target. */
  readonly targetHits: readonly boolean[];
  readonly primaryTargetHit: boolean;
  readonly anyTargetHit: boolean;
  readonly allTargetsHit: boolean;
  /** The stake on all targets together. The payout is for all of them too. */
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  readonly profit: number;
  readonly isWin: boolean;
  readonly isLoss: boolean;
  readonly isTie: boolean;
  /** How many times the casino has taken the stake: once for each target. */
  readonly amountMultiplier: number;
  readonly perTargetAmount: number;
}

export function isTarget(value: unknown): value is number {
  return typeof value === 'number' && value > 1 && value <= Number.MAX_SAFE_INTEGER;
}

/** Returns the chance to reach a target, for example "49.5000%". The casino keeps one percent. */
export function winChance(target: number): string {
  return `${Math.min(99, 99 / target).toFixed(4)}%`;
}

/** Returns the one or two targets. Throws if one of them is not valid. */
export function validateTargets(targets: readonly unknown[]): readonly number[] {
  if (targets.length < 1 || targets.length > 2 || !targets.every(isTarget)) {
    throw new TypeError('Enter a target greater than 1 for each bet.');
  }
  return [...targets];
}

/** Returns the body of a bet. Other scripts on the page call this too, so it checks everything. */
export function buildRequest(spec: LimboBetSpec): LimboRequest {
  if (!isBetSpec(spec)) throw new TypeError('Invalid Limbo bet request.');
  const { amount, identifier, target, extraTarget, extraBet } = spec;
  const stake = { currency: normalizeCurrency(spec.currency), amount, identifier };
  if (extraBet) return { ...stake, multiplierTargets: validateTargets([target, extraTarget]) };
  return { ...stake, multiplierTarget: validateTargets([target])[0]! };
}

function isBetSpec(spec: unknown): spec is LimboBetSpec {
  if (!isRecord(spec)) return false;
  const { currency, amount, identifier, extraBet } = spec;
  return (
    normalizeCurrency(currency) !== '' &&
    typeof amount === 'number' &&
    Number.isFinite(amount) &&
    amount >= 0 &&
    typeof identifier === 'string' &&
    identifier.length >= 1 &&
    identifier.length <= 200 &&
    (extraBet === undefined || typeof extraBet === 'boolean')
  );
}

/** Reads a settled bet. The request tells what the answer leaves out. */
export function normalizeBet(bet: unknown, request: unknown = {}): LimboSettledBet {
  if (!isRecord(bet) || !isRecord(request)) throw new TypeError('Invalid Limbo bet.');
  const state = fieldsOf(bet.state);
  const targets = settledTargets(bet, state, request);
  const wagers = bet.amountMultiplier === undefined ? targets.length : parseAmount(bet.amountMultiplier);
  if (wagers !== targets.length) throw new TypeError('Invalid Limbo aggregate wager count.');

  const ownAmount = readSettled(bet.amount, 'Invalid Limbo settled amount.');
  const ownPayout = readSettled(bet.payout, 'Invalid Limbo settled payout.');
  const ownMultiplier = readSettled(bet.payoutMultiplier, 'Invalid Limbo settled payout.');
  const amount = ownAmount ?? withoutNoise(parseAmount(request.amount) * wagers);
  const payout = ownPayout ?? withoutNoise(amount * (ownMultiplier ?? Number.NaN));
  const payoutMultiplier = ownMultiplier ?? withoutNoise(payout / amount);
  if (![amount, payout, payoutMultiplier].every(Number.isFinite)) {
    throw new TypeError('Incomplete Limbo settlement.');
  }

  const outcome = outcomeOf(1, payoutMultiplier);
  const result = parseAmount(state.result ?? state.multiplier ?? bet.result);
  // A single target that has paid was reached, whatever result the answer names.
  const isPaid = wagers === 1 && payoutMultiplier > 0;
  const targetHits = targets.map((target) => isPaid || result >= target);
  return {
    id: textOf(bet.id),
    targets,
    result,
    targetHits,
    primaryTargetHit: targetHits[0]!,
    anyTargetHit: targetHits.includes(true),
    allTargetsHit: !targetHits.includes(false),
    amount,
    payout,
    payoutMultiplier,
    profit: withoutNoise(payout - amount),
    isWin: outcome === 'win',
    isLoss: outcome === 'loss',
    isTie: outcome === 'tie',
    amountMultiplier: wagers,
    perTargetAmount: withoutNoise(amount / wagers),
  };
}

function settledTargets(bet: Fields, state: Fields, request: Fields): readonly number[] {
  for (const { multiplierTargets } of [state, request]) {
    if (Array.isArray(multiplierTargets)) return validateTargets(multiplierTargets.map(parseAmount));
  }
  const settled = parseAmount(state.multiplierTarget ?? bet.multiplierTarget);
  const sent = parseAmount(request.multiplierTarget ?? request.target);
  return validateTargets([isTarget(settled) ? settled : sent]);
}

/** Null: the answer leaves the value out. Throws if the value is no amount. */
function readSettled(value: unknown, complaint: string): number | null {
  if (value === undefined) return null;
  const amount = parseAmount(value);
  if (Number.isNaN(amount)) throw new TypeError(complaint);
  return amount;
}
