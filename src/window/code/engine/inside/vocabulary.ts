/*
 * Gives a script its global names and connects them to one shared `ScriptState`. Variables can be
 * written, readings are functions that look at the state, and the controls and helpers are
 * constants. Callbacks are only stored here and UI actions only queued in `state.requests`;
 * whoever holds the state acts on them later.
 */
import { getGame } from '../../../../common/games.ts';
import { isRecord, own } from '../../../../common/json.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import {
  defineAliases,
  defineConstants,
  defineProperty,
  defineReadings,
  defineVariables,
  setVariable,
  variable,
} from './globals.ts';
import { chanceToMultiplier, conversionRate, fiatToStake } from './money-helpers.ts';
import { ACTION_NAMES } from './results.ts';
import type { Callback, ScriptState } from './script-state.ts';
import { betMatrixAction, optimalHold, perfectAction, rouletteColor } from './strategies.ts';
import { VARIABLES } from './variables.ts';

const NOT_OFFERED = [
  'depositToVault',
  'getVipProgress',
  'sendNotification',
  'logToFile',
  'setSimulationBalance',
  'setSimulationNonce',
];

/** Defines all names that a script can use. */
export function defineVocabulary(state: ScriptState): void {
  const game = getGame(state.context.game, 'script');
  const first = game ? SCRIPT_GAMES[game.id].variables.first : {};
  // The variables of all games are defined, with first values from this window's game. The entries
  // after the spread replace those of the same name, so their order matters.
  defineVariables({
    ...Object.fromEntries(VARIABLES.map((name) => [name, own(first, name)])),
    game: '',
    mode: undefined,
    asyncMode: false,
    lookupBetIds: false,
    PostIDChat: false,
    Channel: 'Challenges',
  });
  defineAliases({ amount: 'betSize', stake: 'betSize', readBetId: 'lookupBetIds', PostIDCHAT: 'PostIDChat' });
  // A second view of the variable `game`, with no value of its own that could get out of step.
  // Reading translates `game` to an id, and setting stores the id there. Another supported game is
  // refused, because the window can't change its game.
  defineProperty(
    'gameName',
    () => getGame(variable('game'), 'script')?.id ?? '',
    (name) => {
      const named = getGame(name, 'script');
      if (!named) throw new Error('gameName must name a supported Vorn game.');
      if (named.id !== state.context.game) throw otherGame(named.id);
      setVariable('game', named.id);
    },
  );
  defineReadings(readingsOf(state), (name, value) => refuseToSet(name, value, state));
  defineConstants({ ...ACTION_NAMES, ...controlsOf(state), ...helpersOf(state) });
}

/** The error of a script that names another game than that of its window. */
export function otherGame(name: unknown): Error {
  return new Error(`This script selects ${name}. Open that game before pressing Start.`);
}

/** Setting a read-only name only brings a warning. But a script for another currency must not bet here. */
function refuseToSet(name: string, value: unknown, state: ScriptState): void {
  if (name !== 'currency') return state.remark(`"${name}" can only be read. Setting it changes nothing.`);
  // Only the script's side is put in lower case, so `context.currency` must already be. 'BTC' then
  // matches 'btc'.
  if (String(value).toLowerCase() !== state.context.currency) {
    throw new Error(`This script plays with ${value}. Choose that currency before pressing Start.`);
  }
}

function readingsOf(state: ScriptState) {
  // The names come from a single read at definition time, so `figures.read` must return all its
  // keys from the start. The values are read anew through each function.
  const figures = Object.keys(state.figures.read(state.context.run)) as (keyof ReturnType<
    ScriptState['figures']['read']
  >)[];
  return {
    ...Object.fromEntries(figures.map((name) => [name, () => state.figures.read(state.context.run)[name]])),
    casino: () => 'STAKE',
    currency: () => state.context.currency,
    username: () => state.context.username,
    minBetSize: () => state.context.minBetSize ?? 0,
    isZeroBettingAllowed: () => !['roulette', 'baccarat'].includes(state.context.game),
    isSimulationMode: () => false,
    lastBet: () => state.lastBet,
    balance: () => (isRecord(state.context.balance) ? Number(state.context.balance.amount) : 0),
    vaulted: () => 0,
    leftSeedResets: () => null,
  };
}

/** `bot` and `engine` do the same under different names. */
function controlsOf(state: ScriptState) {
  // `bot` and `engine` share one slot for each event, so different functions given to `bot.onBet`
  // and `engine.onBetPlaced` also count as set twice. Giving the same function again brings no
  // remark.
  const register = (event: 'onBet' | 'onRound' | 'onStop', fullName: string) => (callback: unknown) => {
    if (typeof callback !== 'function') throw new TypeError(`${fullName} requires a function.`);
    if (state[event] && state[event] !== callback) {
      state.remark(`${fullName} is set twice. Only the last function is called.`);
    }
    state[event] = callback as Callback;
  };
  const control = {
    // Only sets a flag, so the rest of the callback still runs after this call.
    stop() {
      state.mustStop = true;
    },
    pause: () => state.requests.ask('pause'),
    resume: () => state.requests.ask('resume'),
    start() {
      // Before the run has ended, the call does nothing and brings no error.
      if (state.hasEnded) state.requests.ask('start');
    },
  };
  // Frozen, so a script registers by calling `bot.onBet(callback)`. Assigning to `bot.onBet` can't
  // replace the method.
  return {
    bot: Object.freeze({
      onBet: register('onBet', 'bot.onBet'),
      onRound: register('onRound', 'bot.onRound'),
      onStop: register('onStop', 'bot.onStop'),
      ...control,
    }),
    engine: Object.freeze({
      onBetPlaced: register('onBet', 'engine.onBetPlaced'),
      onGameRound: register('onRound', 'engine.onGameRound'),
      onBettingStopped: register('onStop', 'engine.onBettingStopped'),
      ...control,
    }),
  };
}

function helpersOf(state: ScriptState) {
  const { requests } = state;
  // The context is read from the state at each call, not kept from definition time, so a replaced
  // context takes effect at once.
  const exchangeRate = (currency?: unknown, fiat?: unknown) => conversionRate(state.context, currency, fiat);
  const fiatToBetSize = (value: unknown, fiat?: unknown) => fiatToStake(state.context, value, fiat);
  // Each of these names exists but throws when called. A script that only mentions one still runs,
  // and one that calls it gets a clear sentence instead of an undefined name.
  const refusals = NOT_OFFERED.map((name) => [
    name,
    () => {
      throw new Error(`${name} is not available in this stage of Vorn Code mode.`);
    },
  ]);
  return {
    chanceToMultiplier,
    getConversionRate: exchangeRate,
    exchangeRate,
    fiatToBetSize,
    fiatToAmount: fiatToBetSize,
    fiatToStake: fiatToBetSize,
    shuffle,
    clearConsole: () => requests.ask('clearConsole'),
    notification: (message: unknown, kind?: unknown) => requests.notify(message, kind),
    playHitSound: () => requests.ask('playHitSound'),
    // The script's own figures are reset at once, so later lines of the same callback see the new
    // ones. The window's part waits in the queue.
    resetStats() {
      state.figures.reset(state.context.run);
      requests.ask('resetStats');
    },
    resetSeed: (...given: unknown[]) => requests.resetSeed(state.context, given),
    // The default is evaluated at each call, so it follows the current value of `Channel`. Until a
    // completed bet has set `completedBetId`, the request throws.
    postBetId: (channel: unknown = variable('Channel')) =>
      requests.postBetId(state.completedBetId, channel, state.context),
    blackJackPerfectNextAction: perfectAction,
    blackJackBetMatrixNextAction: betMatrixAction,
    rouletteNumberColor: rouletteColor,
    // Without an open round there is no precomputed hold, and `optimalHold` throws its error about
    // availability.
    videoPokerGetOptimalHold: (hand: unknown) => optimalHold(hand, state.context.round?.optimalHold),
    ...Object.fromEntries(refusals),
  };
}

function shuffle(list: unknown): unknown[] {
  if (!Array.isArray(list)) throw new TypeError('shuffle requires an array.');
  // Works on a copy, so the script's own list keeps its order.
  const shuffled = [...list];
  // A Fisher-Yates shuffle. With four items, `last` goes 3, 2, 1, and the first swap picks a place
  // from 0 to 3. Including `last` itself lets an item stay where it is, which an even shuffle
  // needs. Empty lists and single items skip the loop.
  for (let last = shuffled.length - 1; last > 0; last--) {
    const place = Math.floor(Math.random() * (last + 1));
    [shuffled[last], shuffled[place]] = [shuffled[place], shuffled[last]];
  }
  return shuffled;
}
