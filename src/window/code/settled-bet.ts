import { type Fields, fieldsOf } from '../../common/json.ts';
import type { SettledBet } from '../../common/replies.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { toPublicState } from '../../common/scripts/catalog/exchange.ts';
import type { CodePlan, ScriptBetResult, ScriptRound } from '../../common/scripts/records.ts';

const LONGEST_DATE = 80;

/** What the casino says of a bet beside its money, in the script's words and in its own. */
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
  /** The bet's public number, where it is known. */
  readonly betId: string | null;
  /** The place of this bet in a batch. */
  readonly slot?: Fields;
}

/** A settled bet as the script hears of it. */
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
    result: state.result ?? state.hand ?? state,
    ...(game.game.course === 'live' && { gameId }),
    ...(game.game.id === 'limbo' &&
      (amountMultiplier === 1 || amountMultiplier === 2) && { amountMultiplier }),
  };
}

/** A bet that asks for further actions, or waits for its round. */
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
