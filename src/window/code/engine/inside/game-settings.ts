import {
  CHICKEN_ROUNDS,
  COIN_SIDES,
  HANDS,
  KENO_RISKS,
  LEVELS,
  type Level,
  LOWEST_CASHOUT,
  MASTER_LEVELS,
  PLINKO_RISKS,
  PUMP_ROUNDS,
  RANKS,
  SUITS,
  TOWER_COLUMNS,
  WHEEL_RISKS,
  WHEEL_SEGMENTS,
} from '../../../../common/choices.ts';
import type { GameId } from '../../../../common/games.ts';
import { own } from '../../../../common/json.ts';
import type { Settings } from '../../../../common/scripts/records.ts';
import { atLeast, notOffered, oneOf, places, record, type Values, wholeNumber, yesOrNo } from './checks.ts';
import { baccarat, type GameVariables, roulette, SIDE_BETS } from './table-stakes.ts';

const nothingToSet: GameVariables = { defaults: {}, settings: () => ({}) };

const levelOnly: GameVariables = {
  defaults: { difficulty: 'easy' },
  settings: ({ difficulty }) => ({ difficulty: oneOf('difficulty', difficulty, LEVELS) }),
};

const untilRound = (limits: Readonly<Record<Level, number>>): GameVariables => ({
  defaults: { difficulty: 'easy', rounds: 1 },
  settings(values) {
    const difficulty = oneOf('difficulty', values.difficulty, LEVELS);
    return { difficulty, rounds: wholeNumber('rounds', values.rounds, 1, limits[difficulty]) };
  },
});

const pattern = (first: string, names: Readonly<Record<string, string>>, choices: string): GameVariables => ({
  defaults: { pattern: [first] },
  settings(values) {
    const given = values.pattern;
    if (!Array.isArray(given) || given.length < 1 || given.length > 20) {
      throw new Error('pattern must contain 1 to 20 choices.');
    }
    const read = given.map((choice: unknown) => {
      const name = typeof choice === 'string' ? own(names, choice.trim().toLowerCase()) : undefined;
      if (!name) throw new Error(`pattern choice must be ${choices}.`);
      return name;
    });
    return { pattern: read };
  },
});

const slide: GameVariables = {
  defaults: { target: 2, bets: [] },
  amount: (values) =>
    (slide.settings(values).bets as { amount: number }[]).reduce((sum, { amount }) => sum + amount, 0),
  settings({ bets, betSize, target }) {
    if (!Array.isArray(bets) || bets.length > 100) {
      throw new Error('bets must contain up to 100 Slide placements.');
    }
    const given: unknown[] = bets.length ? bets : [{ amount: betSize, multiplier: target }];
    const complaint = 'Each Slide bet accepts amount and multiplier.';
    const read = given.map((bet, index) => {
      const { amount, multiplier, ...rest } = record(bet, complaint);
      if (Object.keys(rest).length) throw new Error(complaint);
      return {
        amount: atLeast(`bets[${index}].amount`, amount),
        multiplier: atLeast(`bets[${index}].multiplier`, multiplier, LOWEST_CASHOUT),
      };
    });
    return { bets: read };
  },
};

const LEAST_LIMBO = 1.00000000000001;

export const GAME_VARIABLES: Readonly<Record<GameId, GameVariables>> = {
  dice: {
    defaults: { target: 2, betHigh: true },
    settings: ({ target, betHigh }) => ({
      multiplier: atLeast('target', target, 1.0102, 9900),
      condition: yesOrNo('betHigh', betHigh) ? 'above' : 'below',
    }),
  },
  primedice: {
    defaults: {
      condition: 'rollBetween',
      target1: 25,
      target2: 74.51,
      target3: undefined,
      target4: undefined,
    },
    settings: ({ condition, target1, target2, target3, target4 }) =>
      condition === 'rollBetweenTwo'
        ? { condition, target1, target2, target3, target4 }
        : { condition, target1, target2 },
  },
  diamonds: nothingToSet,
  keno: {
    defaults: { risk: 'low', numbers: [1, 2, 3], gridSize: 40 },
    settings({ gridSize, risk, numbers }) {
      if (gridSize !== 40) throw new Error('Keno gridSize must be 40 for this casino.');
      return {
        risk: oneOf('risk', risk, KENO_RISKS),
        numbers: places('numbers', numbers, { last: 40, most: 10 }),
      };
    },
  },
  bars: {
    defaults: { difficulty: 'easy', tiles: [1] },
    settings: ({ difficulty, tiles }) => ({
      difficulty: oneOf('difficulty', difficulty, LEVELS),
      tiles: places('tiles', tiles, { last: 30, most: 5 }),
    }),
  },
  tarot: levelOnly,
  cases: levelOnly,
  wheel: {
    defaults: { risk: 'low', segments: 10 },
    settings: ({ risk, segments }) => ({
      risk: oneOf('risk', risk, WHEEL_RISKS),
      segments: oneOf('segments', segments, WHEEL_SEGMENTS),
    }),
  },
  roulette,
  baccarat,
  blackjack: {
    defaults: { sideBetPerfectPairs: 0, sideBet213: 0, blackjackInsurance: false },
    settings(values) {
      notOffered(values, 'sideBetPerfectPairs', 'sideBet213');
      yesOrNo('blackjackInsurance', values.blackjackInsurance);
      return {};
    },
  },
  flip: pattern('h', COIN_SIDES, 'H, T, heads or tails'),
  rockpaperscissors: pattern('rock', HANDS, 'R, P, S, rock, paper or scissors'),
  limbo: {
    defaults: { target: 2, extraBet: false, extraTarget: 10 },
    settings(values) {
      const multiplier = atLeast('target', values.target, LEAST_LIMBO);
      // Always said: else an extra bet that was switched off would go on staking double.
      const extraBet = yesOrNo('extraBet', values.extraBet);
      if (!extraBet) return { multiplier, extraBet };
      return {
        multiplier,
        extraBet,
        extraMultiplier: atLeast('extraTarget', values.extraTarget, LEAST_LIMBO),
      };
    },
  },
  crash: {
    defaults: { cashoutAt: 2 },
    settings: ({ cashoutAt }) => ({ cashoutAt: atLeast('cashoutAt', cashoutAt, LOWEST_CASHOUT) }),
  },
  slide,
  drill: {
    defaults: { target: 2, pick: 1 },
    settings: ({ target, pick }) => ({
      multiplier: atLeast('target', target, 1),
      pick: wholeNumber('pick', pick, 1, 3),
    }),
  },
  snake: {
    defaults: { difficulty: 'easy', rounds: 1 },
    settings: ({ difficulty, rounds }) => ({
      difficulty: oneOf('difficulty', difficulty, MASTER_LEVELS),
      rolls: wholeNumber('rounds', rounds, 1, 5),
    }),
  },
  packs: nothingToSet,
  darts: levelOnly,
  videopoker: nothingToSet,
  hilo: {
    defaults: { startCard: { rank: 'A', suit: 'S' } },
    settings({ startCard }) {
      const card = record(startCard, 'startCard must contain rank and suit.');
      oneOf('startCard.rank', card.rank, RANKS);
      oneOf('startCard.suit', card.suit, [...SUITS].sort());
      return { startCard: card };
    },
  },
  mines: {
    defaults: { mines: 3, fields: [1], gridSize: 25 },
    settings({ gridSize, mines, fields }) {
      if (gridSize !== 25) throw new Error('Mines gridSize must be 25 for this casino.');
      const count = wholeNumber('mines', mines, 1, 24);
      return { mines: count, tiles: places('fields', fields, { last: 25, most: 25 - count }) };
    },
  },
  plinko: {
    defaults: { risk: 'low', rows: 8 },
    settings: ({ risk, rows }) => ({
      risk: oneOf('risk', risk, PLINKO_RISKS),
      rows: wholeNumber('rows', rows, 8, 16),
    }),
  },
  pump: untilRound(PUMP_ROUNDS),
  chicken: untilRound(CHICKEN_ROUNDS),
  moles: {
    defaults: { molesCount: 1, picks: [1] },
    settings: ({ molesCount, picks }) => ({
      moles: wholeNumber('molesCount', molesCount, 1, 6),
      picks: places('picks', picks, { last: 7, most: 8, mayRepeat: true }),
    }),
  },
  dragontower: {
    defaults: { difficulty: 'easy', tiles: [1] },
    settings(values) {
      const difficulty = oneOf('difficulty', values.difficulty, MASTER_LEVELS);
      const columns = places('tiles', values.tiles, {
        last: TOWER_COLUMNS[difficulty],
        most: 9,
        mayRepeat: true,
      });
      return { difficulty, columns };
    },
  },
  tomeoflife: {
    defaults: { lines: 10, bonusBuy: false },
    settings(values) {
      notOffered(values, 'bonusBuy');
      return { lines: wholeNumber('lines', values.lines, 1, 20) };
    },
  },
  scarab: {
    defaults: { lines: 10 },
    settings: ({ lines }) => ({ lines: wholeNumber('lines', lines, 1, 20) }),
  },
  samurai: nothingToSet,
};

export const COMMON = { betSize: 0, asyncMode: false, lookupBetIds: false };

/** Every variable that a script finds; other casinos' side bets are known, so that they can be refused. */
export const VARIABLES: readonly string[] = [
  ...new Set([
    'game',
    ...Object.keys(COMMON),
    ...Object.values(GAME_VARIABLES).flatMap(({ defaults }) => Object.keys(defaults)),
    ...SIDE_BETS,
  ]),
];

export interface ScriptBet {
  /** A number, or an amount of money in any currency. */
  readonly amount: unknown;
  readonly settings: Settings;
  readonly mode: 'slow' | 'fast';
}

/** Makes one bet of what a script's variables hold. */
export function readBet(game: GameId, given: Values): ScriptBet {
  const { defaults, settings, amount } = GAME_VARIABLES[game];
  const values = { ...COMMON, ...defaults, ...given };
  const stake = amount ? amount(values) : values.betSize;
  const isMoney = typeof stake === 'object' && stake !== null && !Array.isArray(stake);
  return {
    amount: isMoney ? stake : atLeast('amount', stake),
    settings: settings(values),
    mode: yesOrNo('asyncMode', values.asyncMode) ? 'fast' : 'slow',
  };
}
