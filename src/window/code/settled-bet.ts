import { type Fields, fieldsOf } from '../../common/json.ts';
import type { SettledBet } from '../../common/replies.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { toPublicState } from '../../common/scripts/catalog/exchange.ts';
import type { CodePlan, ScriptBetResult, ScriptRound } from '../../common/scripts/records.ts';

const LONGEST_DATE = 80;

/** Returns the state and the date of a bet. `state` is for scripts, `rawState` is as the casino sent it. */
function detailsOf({ game }: ScriptGame, bet: Fields) {
  const rawState = fieldsOf(bet.state);
  const dateTime = [bet.dateTime, bet.createdAt].find((text) => typeof text === 'string');
  return {
    state: toPublicState(game.id, rawState),
    rawState,
    ...(dateTime !== undefined && { dateTime: String(dateTime).slice(0, LONGEST_DATE) }),
  };
}

export interface SettledAs {
  readonly plan: CodePlan | null;
  /** The public number of the bet. Null: not known. */
  readonly betId: string | null;
  /** The place of the bet among several bets of one request. */
  readonly slot?: Fields;
}

/** Returns a settled bet as scripts read it. */
export function toResult(
  game: ScriptGame,
  settled: SettledBet,
  bet: Fields,
  { plan, betId, slot = {} }: SettledAs,
): ScriptBetResult {
  const details = detailsOf(game, bet);
  const { state } = details;
  const { amountMultiplier, gameId } = bet;
  return {
    ...settled,
    ...details,
    ...slot,
    active: false,
    betId,
    request: plan,
    result: game.game.id === 'slide' ? settled.result : (state.result ?? state.hand ?? state),
    ...(game.game.course === 'live' && { gameId }),
    ...(game.game.id === 'limbo' &&
      (amountMultiplier === 1 || amountMultiplier === 2) && { amountMultiplier }),
  };
}

/** Returns an open bet as scripts read it. */
export function toRound(game: ScriptGame, bet: Fields, currency: string): ScriptRound {
  const details = detailsOf(game, bet);
  const money = ['amount', 'payout', 'payoutMultiplier'].filter((name) => Number.isFinite(bet[name]));
  const { player = [], dealer = [] } = details.rawState;
  return {
    ...details,
    ...Object.fromEntries(money.map((name) => [name, bet[name]])),
    id: String(bet.id),
    active: true,
    currency,
    player,
    dealer,
  };
}
