import { COMPUTER_BUSY } from '../../common/bridge.ts';
import { asSentence } from '../../common/errors.ts';
import { type Fate, fateOf } from '../../common/fate.ts';
import { fieldsOf } from '../../common/json.ts';
import { areRefusals, asksForLogin, type CasinoError } from '../../common/refusals.ts';
import type { OwnSportBet } from '../../common/sports/copies.ts';
import { explain, LOGIN_ADVICE } from '../casino/answer.ts';
import { CHECK_ADVICE, wantsPerson } from '../casino/check-page.ts';

/** With one of these errors, the next bet would fail too. */
const CONCERNS_ALL = /balance|funds|authenticated|authorized/i;

const LONGEST_MESSAGE = 600;

/** A sports request that failed, and what is known about it. */
export class SportsFailure extends Error {
  override readonly name = 'SportsFailure';
  readonly fate: Exclude<Fate, 'answered'>;
  /** Whether the next bet would fail in the same way. */
  readonly concernsAll: boolean;
  /** The casino's id of a bet that was placed, but not as requested. `row` is its record, if readable. */
  readonly betId: string | null;
  readonly row: OwnSportBet | null;

  constructor(
    fate: SportsFailure['fate'],
    message: string,
    more: { concernsAll?: boolean; betId?: string | null; row?: OwnSportBet | null; cause?: unknown } = {},
  ) {
    super(message, { cause: more.cause });
    this.fate = fate;
    this.concernsAll = more.concernsAll ?? false;
    this.betId = more.betId ?? null;
    this.row = more.row ?? null;
  }

  /** Whether the message sends the player to the casino's site. */
  get needsPlayer(): boolean {
    return this.fate === 'refused' && wantsPerson(this.cause);
  }

  /** Whether nothing was sent because the computer was busy for a moment. */
  get wasHeld(): boolean {
    return fieldsOf(this.cause).code === COMPUTER_BUSY;
  }
}

/** Returns the failure for the casino's errors. Only known errors prove that nothing was placed. */
export function failureOf(errors: readonly CasinoError[]): SportsFailure {
  const said = errors.map(({ message }) => message.trim()).find(Boolean) ?? 'The casino gave no reason.';
  const message = said.slice(0, LONGEST_MESSAGE);
  const concernsAll = (error: CasinoError) =>
    asksForLogin(error) || CONCERNS_ALL.test(`${error.type} ${error.message}`);
  return new SportsFailure(
    areRefusals(errors) ? 'refused' : 'uncertain',
    errors.some(asksForLogin) ? `${asSentence(message)} ${LOGIN_ADVICE}` : message,
    { concernsAll: errors.some(concernsAll) },
  );
}

const PLACING = {
  'not sent': 'The Sports request was not sent.',
  uncertain: 'The Sports bet response was not received. Check active bets before continuing.',
} as const;

/** Returns the failure for a bet request without a readable answer. */
export function placingFailure(cause: unknown): SportsFailure {
  const fate = fateOf(cause);
  const said = wantsPerson(cause) ? CHECK_ADVICE : `The casino refused the Sports bet: ${explain(cause)}`;
  const message = fate === 'refused' ? said : PLACING[fate];
  return new SportsFailure(fate, message, { concernsAll: true, cause });
}
