/*
 * Turns rounds and bets of crash and slide into the fields that answers and feeds show. A round
 * from the table passes through describeRound, which takes its bets through a function given by
 * the caller, so this code needs no knowledge of how a player is described. What a round tells
 * depends on its status: the result stays null until the round is over. The same functions build
 * the examples for the feeds.
 */
import type { Account } from '../accounts.ts';
import type { Fields } from '../game.ts';
import type { LedgerBet } from '../ledger.ts';
import { openRound, type Round } from './table.ts';

export const LIVE_GAMES = {
  crash: { title: 'Crash', round: 'MultiplayerCrash', bet: 'MultiplayerCrashBet' },
  slide: { title: 'Slide', round: 'MultiplayerSlide', bet: 'MultiplayerSlideBet' },
} as const;

export type LiveGame = keyof typeof LIVE_GAMES;

/**
 * Object.hasOwn ignores inherited names, so a game called 'toString' does not count as a live
 * game.
 */
export const isLiveGame = (game: string): game is LiveGame => Object.hasOwn(LIVE_GAMES, game);

/**
 * The state is spread last and on the top level: gameId, cashoutAt and result become fields of the
 * bet itself.
 */
export function describeLiveBet(entry: LedgerBet, user: Fields): Fields {
  return {
    __typename: isLiveGame(entry.game) && LIVE_GAMES[entry.game].bet,
    id: entry.id,
    user,
    amount: Number(entry.amount),
    currency: entry.currency,
    payout: Number(entry.payout),
    payoutMultiplier: entry.payoutMultiplier,
    updatedAt: entry.at,
    createdAt: entry.at,
    ...entry.state,
  };
}

/** Returns the open bets of crash and slide, as fields of the player's data. */
export function activeBets(account: Account, describe: (entry: LedgerBet) => Fields) {
  // A Map keeps the order of insertion, so at(-1) below finds the bet that was placed last. The
  // fields are functions and read liveBets when they are called, not when the object is built.
  const of = (game: LiveGame) => [...account.liveBets.values()].filter((entry) => entry.game === game);
  return {
    activeCrashBet: () => of('crash').map(describe).at(-1) ?? null,
    activeSlideBet: () => of('slide').map(describe).at(-1) ?? null,
    activeSlideBets: () => of('slide').map(describe),
  };
}

/** Another player, who has a bet in each round. */
const STRANGER = { __typename: 'User', id: 'a-stranger', name: 'stranger', preferenceHideBets: false };

export function describeRound(
  game: LiveGame,
  round: Round,
  describe: (entry: LedgerBet, account: Account) => Fields,
): Fields {
  const { id, startTime, status, timestamp, until, multiplier, elapsed, bets } = round;
  // A crash round ends with the status 'crash', a slide round with 'result'.
  const isOver = status === 'crash' || status === 'result';
  // A silent bet stays in the round and is settled as usual, but neither list shows it.
  const told = bets.filter(({ mood }) => !mood.silent);
  const stranger = {
    __typename: LIVE_GAMES[game].bet,
    id: `stranger-${id}`,
    user: STRANGER,
    amount: 0.001,
    currency: 'btc',
    payout: 0,
    payoutMultiplier: 0,
    updatedAt: startTime,
    createdAt: startTime,
    gameId: id,
    cashoutAt: 1_000_000,
    result: isOver ? 'busted' : 'pending',
  };
  // A bet counts as out when its result is exactly 'autocashout'. Pending and busted bets, and
  // those that ended in some other way, are in the other list.
  const list = (isOut: boolean) =>
    told
      .filter(({ entry }) => (entry.state.result === 'autocashout') === isOut)
      .map(({ entry, account }) => describe(entry, account));
  return {
    __typename: LIVE_GAMES[game].round,
    id,
    status,
    startTime,
    timestamp,
    elapsed: Math.round(elapsed),
    nextRoundIn: status === 'starting' ? Math.max(0, until - Date.now()) : null,
    ...(game === 'crash'
      ? {
          multiplier: isOver || status === 'in_progress' ? multiplier : null,
          crashpoint: isOver ? multiplier : null,
          cashedIn: [stranger, ...list(false)],
          cashedOut: list(true),
        }
      : {
          multiplier: isOver ? multiplier : null,
          numbers: isOver ? reel(multiplier) : [],
          cashedIn: [stranger, ...list(false), ...list(true)],
        }),
  };
}

/** Returns an example of each kind of event in the feeds of crash and slide. */
export function roundExamples(bet: (game: LiveGame) => Fields) {
  // A new round has no bets, so the function passed here is not called. The example of a bet is
  // the second entry.
  const events = (game: LiveGame) => [describeRound(game, openRound(), () => bet(game)), bet(game)];
  return {
    crash: { __typename: 'Subscription', event: events('crash') },
    slide: { __typename: 'Subscription', event: events('slide') },
    crashMultiplier: { __typename: 'CrashMultiplier', id: '', elapsed: 0, multiplier: 1 },
  };
}

/** Returns the numbers on the reel, with the result in the middle. */
function reel(result: number): readonly number[] {
  // The result has ten numbers on each side, so it stands at index 10 of 21.
  const others = [1.2, 3.4, 1, 12.5, 1.8, 2.2, 1.05, 60, 1.5, 4.1];
  return [...others, result, ...others];
}
