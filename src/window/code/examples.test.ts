import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Casino, continueBet, openCasino, type PlacedBet, placeBet } from '../../../simulator/casino.ts';
import { findGame, ROUTES } from '../../../simulator/games.ts';
import { describeBet } from '../../../simulator/schema.ts';
import { GAMES, type GameId } from '../../common/games.ts';
import { type Fields, fieldsOf } from '../../common/json.ts';
import { findResponse, parseSettled } from '../../common/replies.ts';
import { getScriptGame, type ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { projectAction, projectDecision } from '../../common/scripts/catalog/exchange.ts';
import { getNativeTemplate, getTemplate } from '../../common/scripts/examples/templates.ts';
import type { CodePlan, RoundAction, ScriptRound } from '../../common/scripts/records.ts';
import { createSession } from '../../common/scripts/session.ts';
import { contextOf, startEngine } from './engine/test-engine.ts';
import { toResult, toRound } from './settled-bet.ts';

type Goal = (bet: Fields, state: Fields) => boolean;

const won: Goal = ({ payoutMultiplier }) => Number(payoutMultiplier) > 1;
const pays =
  (least: number): Goal =>
  ({ payoutMultiplier }) =>
    Number(payoutMultiplier) >= least;
const listOf = (value: unknown) => value as readonly Fields[];

/** What the last bet of an example must show, and none before it, in the casino's own words. */
const GOALS: Readonly<Record<GameId, Goal>> = {
  dice: won,
  primedice: won,
  diamonds: (_, { hand }) => {
    const gems = hand as readonly string[];
    return gems.some((gem) => gems.filter((other) => other === gem).length >= 3);
  },
  keno: (_, { drawnNumbers }) => [0, 1, 2].every((number) => (drawnNumbers as number[]).includes(number)),
  bars: pays(3),
  tarot: (_, { middleMultiplier }) => Number((middleMultiplier as Fields).multiplier) >= 3,
  cases: pays(3),
  wheel: pays(1.5),
  roulette: won,
  baccarat: won,
  blackjack: won,
  flip: won,
  rockpaperscissors: (_, { rounds }) => String(rounds) === 'scissors,rock,paper',
  limbo: (_, { result }) => Number(result) >= 3 && Number(result) <= 10,
  crash: won,
  slide: won,
  drill: (_, { drillResults }) => Number(listOf(drillResults)[2]!.multiplier) >= 5,
  snake: won,
  packs: (_, { cards }) => listOf(cards).some(({ id }) => id === 3),
  darts: pays(8.5),
  videopoker: (_, { playerHand }) => {
    const ranks = listOf(playerHand).map(({ rank }) => rank);
    return (
      new Set(ranks).size === 2 && ranks.some((rank) => ranks.filter((one) => one === rank).length === 3)
    );
  },
  hilo: (bet, { rounds }) => won(bet, {}) && listOf(rounds).length === 2,
  mines: (_, { mines }) => [0, 1, 2].every((tile) => !(mines as number[]).includes(tile)),
  plinko: pays(2),
  pump: won,
  chicken: won,
  moles: won,
  dragontower: won,
  tomeoflife: pays(5),
  scarab: pays(5),
  samurai: pays(5),
};

/** The casino without its windows: it takes the bets of a plan, and tells them as its replies do. */
function sit(game: ScriptGame, casino: Casino) {
  const { id, course, bet: transport } = game.game;
  const account = casino.accounts[0]!;
  let count = 0;
  const identified = () => ({ identifier: `bet-${++count}` });

  function openBody(plan: CodePlan): Fields {
    const own = course !== 'live' && findGame(id).identified ? identified() : {};
    const { quote, settings } = plan;
    const body = projectDecision({
      game: id,
      body: transport.kind === 'graphql' ? { variables: own } : own,
      settings,
      nativeAmount: quote.amount,
      currency: quote.currency,
      precision: quote.precision,
    });
    return (transport.kind === 'graphql' ? body.variables : body) as Fields;
  }

  /** Every other round of crash and slide ends at 3.5x, the others at 1x. */
  function playRound(body: Fields): Fields[] {
    count += 1;
    const bets = id === 'slide' ? listOf(body.bets) : [body];
    return bets.map(({ amount, cashoutAt }, place) => {
      const isOut = count % 2 === 0 && Number(cashoutAt) <= 3.5;
      const payoutMultiplier = isOut ? Number(cashoutAt) : 0;
      return {
        id: `round-${count}-${place}`,
        gameId: `round-${count}`,
        amount,
        cashoutAt,
        currency: body.currency,
        payoutMultiplier,
        payout: Number(amount) * payoutMultiplier,
        result: isOut ? 'autocashout' : 'busted',
      };
    });
  }

  return {
    place(plan: CodePlan): Fields[] {
      const body = openBody(plan);
      return course === 'live' ? playRound(body) : [describeBet(placeBet(casino, account, id, body))];
    },
    /** Goes on with an open hand as its window does. */
    async goOn(bet: Fields, decide: (round: ScriptRound) => Promise<RoundAction>): Promise<Fields> {
      const state = bet.state as Fields;
      const take = (route: string, body: Fields): PlacedBet =>
        continueBet(casino, account, id, ROUTES.get(route)!.step!, body);
      if (id === 'samurai') return describeBet(take('slots-samurai/next', { identifier: `bet-${count}` }));
      const dealer = id === 'blackjack' ? listOf(state.dealer)[0]! : {};
      const player = id === 'blackjack' ? listOf(state.player) : [];
      const isAsked = player.length === 1 && listOf(player[0]!.actions).length === 0;
      if (isAsked && listOf(dealer.cards)[0]!.rank === 'A') {
        return describeBet(take('blackjack/next', { ...identified(), action: 'noInsurance' }));
      }
      const round = { ...toRound(game, bet, 'btc'), activeHandIndex: 0 };
      const action = await decide(round);
      if (action.action === 'cashout') {
        return describeBet(take('hilo/cashout', { identifier: `bet-${count}` }));
      }
      const own = id === 'hilo' ? {} : identified();
      const body = projectAction({ game: id, body: own, decision: action, round: { ...round, state } });
      return describeBet(take(`${transport.path.split('/').at(-2)}/next`, body));
    },
  };
}

const LONGEST = 3000;

async function playExample(game: ScriptGame, source: string) {
  const { id } = game.game;
  const casino = openCasino([{}], `an example of ${id}`);
  const seat = sit(game, casino);
  const session = createSession({
    game: id,
    getContext: () => ({ currency: 'btc', usdRate: 60_000, conversionRates: { BTC: { USD: 60_000 } } }),
    getMoneyContext: () => ({ selectedCurrency: 'btc', rates: { USD: 60_000 } }),
    runtimeFactory: async (text, context) => {
      const run = await startEngine(text, { ...contextOf(id), ...context });
      return {
        compatibility: run.compatibility,
        invoke: async (...hook) => run.invoke(...hook),
        dispose() {},
      };
    },
  });
  await session.start(source);
  const bets: Fields[] = [];
  while (session.isRunning()) {
    assert.ok(bets.length < LONGEST, 'It never comes to its goal.');
    const plan = (await session.prepareCandidate()) as CodePlan;
    const size = id === 'slide' ? (plan.settings.bets as []).length : 1;
    const submissions = Array.from({ length: size }, (_, i) => `${bets.length + i}`);
    session.submitBatch(submissions);
    for (let [i, bet] of seat.place(plan).entries()) {
      while (bet.active === true) {
        bet = await seat.goOn(bet, (round) => session.action(round, { action: 'none' }));
      }
      const told = findResponse(bet, { game: id })!.bet;
      const settled = parseSettled(bet, { game: id, currency: 'btc' });
      assert.ok(settled, `Not settled: ${JSON.stringify(bet)}`);
      const result = toResult(game, settled, told, { plan, betId: null });
      await session.record(result, { submissionId: submissions[i]! });
      bets.push(told);
    }
  }
  await session.whenIdle();
  assert.equal(session.getStatus().error, null);
  return bets;
}

for (const { id, title } of GAMES) {
  test(`${title}: both examples play until their goal, and no longer`, async (t) => {
    const game = getScriptGame(id)!;
    for (const source of [getTemplate(id), getNativeTemplate(id)]) {
      const bets = await playExample(game, source);
      const reached = bets.map((bet) => GOALS[id](bet, fieldsOf(bet.state)));
      const first = reached.indexOf(true);
      // Slide settles all placements of a round, also those after the one that has won.
      const round = bets[first]?.gameId;
      const last = round ? bets.findLastIndex(({ gameId }) => gameId === round) : first;
      assert.ok(
        first >= 0 && last === bets.length - 1,
        `${first} of ${bets.length}: ${JSON.stringify(bets.at(-1))}`,
      );
      t.diagnostic(`${bets.length} bets`);
    }
  });
}
