import { getGame } from '../../src/common/games.ts';
import type { Json } from '../../src/common/json.ts';
import { deriveLegalActions } from '../../src/window/games/blackjack/legal-actions.ts';
import {
  type BlackjackAction,
  type BlackjackRound,
  readRound,
} from '../../src/window/games/blackjack/round.ts';
import { unitStakes } from '../../src/window/games/blackjack/stakes.ts';
import { checkOpening, checkTransition } from '../../src/window/games/blackjack/transition.ts';
import { followHand } from '../../src/window/games/hilo/follow.ts';
import { type HiloHand, type HiloPlan, nextGuess, openedPlan } from '../../src/window/games/hilo/plans.ts';
import { cashOut, guessing } from '../../src/window/games/hilo/script.ts';
import type { Basics, Outcome } from '../../src/window/games/kit/bet.ts';
import type { Desk } from '../../src/window/games/kit/desk.ts';
import type { Engine } from '../../src/window/games/kit/driver.ts';
import { runHandGame } from '../../src/window/games/kit/loops/hand.ts';
import type { HandPlay } from '../../src/window/games/kit/loops/hand-game.ts';
import { secureIdentifier } from '../../src/window/games/kit/loops/identifier.ts';
import { runIntervalGame, runStrictGame } from '../../src/window/games/kit/loops/one-request.ts';
import type { RunScreen } from '../../src/window/games/kit/loops/run-screen.ts';
import { amountStakes, strictAmounts } from '../../src/window/games/kit/loops/stakes.ts';
import type { Play } from '../../src/window/games/kit/play.ts';
import type { Slot } from '../../src/window/games/rounds/flight.ts';
import { CRASH, SLIDE } from '../../src/window/games/rounds/live-game.ts';
import { playRounds, type RoundResult } from '../../src/window/games/rounds/play.ts';
import { shareOut } from '../../src/window/games/rounds/slots.ts';

/** The loop that plays each game. */
export const TABLES: Readonly<Record<string, 'interval' | 'strict' | 'hand'>> = {
  dice: 'interval',
  limbo: 'interval',
  flip: 'interval',
  plinko: 'interval',
  wheel: 'strict',
  primedice: 'strict',
  cases: 'strict',
  snake: 'strict',
  hilo: 'hand',
  blackjack: 'hand',
  crash: 'hand',
  slide: 'hand',
};

const advice = 'Check the amount.';
const outcome = (basics: Basics): Outcome => ({
  ...basics,
  side: basics.payout > basics.amount ? 'win' : 'loss',
});
const shown = {
  row: ({ amount, payout }: Outcome) => [String(amount), String(payout)],
  draw: () => {},
};

export function seatAt(
  id: string,
  fields: object,
  chance: () => number,
  screen: RunScreen,
  desk: Desk,
): Engine {
  if (TABLES[id] === 'hand') {
    const sitDown = <C, S, R extends Outcome>(play: HandPlay<C, S, R>) =>
      runHandGame({ id, columns: [], advice, build: () => play }, play, screen, desk);
    if (id === 'hilo') return sitDown(hilo(chance));
    return id === 'blackjack' ? sitDown(blackjack(screen, desk)) : sitDown(rounds(id, desk));
  }
  const play: Play<object, Outcome> = {
    ...shown,
    choices: () => fields,
    request: (_, stake) => requestOf(id, { ...fields, ...stake }),
    read: (_, basics) => outcome(basics),
  };
  const build = () => play;
  const game = { id, columns: [], advice, build };
  const run = TABLES[id] === 'interval' ? runIntervalGame : runStrictGame;
  return run(game, play, screen, desk);
}

function requestOf(id: string, variables: object): object {
  const { kind, operationName, resultKey } = getGame(id)!.bet;
  if (kind === 'rest') return variables;
  const names = Object.keys(variables);
  const declared = names.map((name) => `$${name}: Any!`).join();
  const given = names.map((name) => `${name}: $${name}`).join();
  const bet = 'id active amount payout payoutMultiplier currency';
  return {
    operationName,
    variables,
    query: `mutation ${operationName}(${declared}) { ${resultKey}(${given}) { ${bet} } }`,
  };
}

const hilo = (chance: () => number): HandPlay<HiloPlan, HiloHand, Outcome> => ({
  ...shown,
  choices: () => openedPlan({ mode: 'atLeast', count: 3, color: '' }, { rank: '7', suit: 'S' }, chance),
  request: ({ startCard }, stake) => ({ startCard, ...stake }),
  follow: (bet, { choices }, before, step) => followHand(bet, choices.startCard, before, step),
  decide({ state, choices, stake }, isLast) {
    const guess = nextGuess(choices, state, 0, isLast);
    return guess ? guessing(guess) : cashOut(stake.identifier);
  },
  refused: () => 'retry',
  settle: outcome,
  show: () => {},
});

const blackjack = (screen: RunScreen, desk: Desk): HandPlay<object, BlackjackRound, Outcome> => ({
  ...shown,
  stakes: unitStakes({
    own: amountStakes(desk, screen, strictAmounts),
    unit: desk.unit,
    progression: () => null,
    isRunning: () => false,
  }),
  choices: () => ({}),
  request: (_, stake) => stake,
  follow(bet, { stake }, before, step) {
    const round = readRound(bet);
    if (!round) return null;
    const { action } = (step?.body ?? {}) as { readonly action?: BlackjackAction };
    const fault =
      before && action
        ? checkTransition(round, before, action, stake.amount)
        : checkOpening(round, stake.amount);
    return fault ? null : round;
  },
  decide({ state }) {
    const legal = deriveLegalActions(state);
    const action = (['noInsurance', 'split', 'double', 'stand'] as const).find((one) => legal.includes(one));
    return { verb: 'next', name: 'action', body: { action, identifier: secureIdentifier() } };
  },
  refused: () => 'retry',
  settle: outcome,
  show: () => {},
});

/** One bet a round in crash, two in slide. */
const rounds = (id: string, desk: Desk): HandPlay<object, readonly Slot[], RoundResult> => ({
  ...playRounds<object>({
    game: id === 'crash' ? CRASH : SLIDE,
    desk,
    wagers: (_, { amount }) =>
      id === 'crash'
        ? [{ amount, cashoutAt: 2 }]
        : shareOut(
            [1.5, 3].map((cashoutAt) => ({ amount: 1, cashoutAt })),
            amount,
            8,
          ),
    variables: (wagers, { currency, identifier }): { readonly [name: string]: Json } => {
      const bets = wagers.map(({ amount, cashoutAt }) => ({ amount, cashoutAt }));
      return id === 'crash' ? { ...bets[0]!, currency } : { currency, identifier, bets };
    },
    settled: async () => {},
  }).play,
  ...shown,
  choices: () => ({}),
  show: () => {},
});
