import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Casino, continueBet, openCasino, placeBet } from '../../../simulator/casino.ts';
import { findGame, ROUTES } from '../../../simulator/games.ts';
import { describeBet } from '../../../simulator/schema.ts';
import { systemClock } from '../../common/clock.ts';
import { GAMES, type GameId, type Transport } from '../../common/games.ts';
import { type Fields, fieldsOf } from '../../common/json.ts';
import { withoutNoise } from '../../common/money/wallet.ts';
import { getScriptGame, type ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { getNativeTemplate, getTemplate } from '../../common/scripts/example-script.ts';
import type { RoundAction, ScriptRound } from '../../common/scripts/records.ts';
import { findBet } from '../casino/answer.ts';
import { HouseBets } from '../casino/house-bets.ts';
import { readRound } from '../games/blackjack/round.ts';
import { blackjackScript, stepOf } from '../games/blackjack/script.ts';
import { readHand } from '../games/hilo/follow.ts';
import { hiloScript, scriptPlan } from '../games/hilo/script.ts';
import type { Stake } from '../games/kit/bet.ts';
import type { GameDriver } from '../games/kit/driver.ts';
import type { Step } from '../games/kit/loops/hand-game.ts';
import { createChains, isSamuraiBetOpen } from '../games/slots/chains.ts';
import { readDeal } from '../games/videopoker/round.ts';
import { describeDeal, drawing, heldPlaces } from '../games/videopoker/script.ts';
import { startEngine } from './engine/test-engine.ts';
import { createGameCode } from './game-code.ts';
import { PublicIds } from './public-ids.ts';
import { ScriptRun } from './run.ts';

type Goal = (bet: Fields, state: Fields) => boolean;

const won: Goal = ({ payoutMultiplier }) => Number(payoutMultiplier) > 1;
const pays =
  (least: number): Goal =>
  ({ payoutMultiplier }) =>
    Number(payoutMultiplier) >= least;
const listOf = (value: unknown) => value as readonly Fields[];

/** Each example must stop at the first bet that reaches this goal. Default: the first win. */
const GOALS: { readonly [id in GameId]?: Goal } = {
  diamonds: (_, { hand }) => {
    const gems = hand as readonly string[];
    return gems.some((gem) => gems.filter((other) => other === gem).length >= 3);
  },
  keno: (_, { drawnNumbers }) => [0, 1, 2].every((number) => (drawnNumbers as number[]).includes(number)),
  bars: pays(3),
  tarot: (_, { middleMultiplier }) => Number((middleMultiplier as Fields).multiplier) >= 3,
  cases: pays(3),
  wheel: pays(1.5),
  rockpaperscissors: (_, { rounds }) => String(rounds) === 'scissors,rock,paper',
  limbo: (_, { result }) => Number(result) >= 3 && Number(result) <= 10,
  drill: (_, { drillResults }) => Number(listOf(drillResults)[2]!.multiplier) >= 5,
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
  tomeoflife: pays(5),
  scarab: pays(5),
  samurai: pays(5),
};

/** Plays on with an open hand like the loops of the kit: the script's answer becomes the next step. */
const HANDS: { readonly [id in GameId]?: (hand: OpenHand) => Promise<Step> } = {
  async blackjack({ bet, decide, ...hand }) {
    const open = { ...hand, state: readRound(bet)!, choices: { denied: new Set<string>() } };
    const round = blackjackScript.describe(open);
    return round ? blackjackScript.step(await decide(round), open)! : stepOf('noInsurance');
  },
  async videopoker({ bet, decide, stake }) {
    const state = readDeal(bet)!;
    return drawing({ stake, state }, heldPlaces(await decide(describeDeal(state)))!);
  },
  async hilo({ bet, decide, ...hand }) {
    const state = readHand(bet.state as Fields)!;
    const choices = scriptPlan(state.cards[0], Math.random)!;
    const open = { ...hand, choices, state: { ...state, told: bet.state } };
    return hiloScript.step(await decide(hiloScript.describe(open)), open)!;
  },
};

interface OpenHand {
  readonly id: string;
  readonly bet: Fields;
  readonly stake: Stake;
  readonly decide: (round: ScriptRound) => Promise<RoundAction>;
}

const TAKEN = { ok: true, status: 200 };
const PAGE = { currency: 'btc', usdRate: 60_000, conversionRates: { BTC: { USD: 60_000 } } };

/** Connects a window without a page to a casino without a network. Everything between them is real. */
function sit(game: ScriptGame, casino: Casino) {
  const { id, course } = game.game;
  const account = casino.accounts[0]!;
  const clock = systemClock;
  const bets: Fields[] = [];
  let count = 0;

  const run: ScriptRun = new ScriptRun({
    game,
    clock,
    ids: new PublicIds(game.game, new HouseBets(clock)),
    driver: {
      apply: () => null,
      start() {
        void playOn();
        return true;
      },
      stop() {},
    } as unknown as GameDriver,
    async startScript({ source }, context) {
      const engine = await startEngine(source, context);
      return { ...engine, invoke: async (...hook) => engine.invoke(...hook), dispose() {} };
    },
    getContext: () => PAGE,
    getMoneyContext: () => ({ selectedCurrency: 'btc', rates: { USD: PAGE.usdRate } }),
    log: () => {},
    onEffects: async () => {},
    onPlanned: () => {},
    onShown: () => {},
    onStarted: () => {},
    onFinishing: () => {},
  });
  const code = createGameCode(game.game, () => run);

  async function playOn(): Promise<void> {
    while (await code.waitForNextRound()) {
      if (!code.prepareNativeSnapshot() || !code.claimFlowPlan()) continue;
      if (course === 'live') await playRound();
      else bets.push(await playBet());
      if (bets.length > LONGEST) run.fail(new Error('It never comes to its goal.'));
    }
  }

  async function send({ path, resultKey, kind }: Transport, body: Fields, answer: Answer): Promise<object> {
    const made = kind === 'rest' ? body : { query: `mutation { ${resultKey} { id } }`, variables: body };
    const shown = run.stake?.amount;
    const { options, token } = await code.beforeRequest(path, { method: 'POST', body: JSON.stringify(made) });
    const sent = JSON.parse(options.body!);
    const placed = answer(kind === 'rest' ? sent : sent.variables);
    if (resultKey === game.game.bet.resultKey) {
      const booked = [placed].flat().reduce((sum, { amount }) => sum + Number(amount), 0);
      assert.equal(withoutNoise(booked), shown);
    }
    const told = { [resultKey]: placed };
    const reply = kind === 'rest' ? told : { data: told };
    await code.onResponse(token, JSON.stringify(reply), TAKEN);
    return reply;
  }

  /** The casino carries out each step only at the second try. */
  async function slowDown({ path }: Transport): Promise<void> {
    const { token } = await code.beforeRequest(path, { method: 'POST', body: '{}' });
    await code.onResponse(token, '', { ok: false, status: 429 });
  }

  async function playBet(): Promise<Fields> {
    const identifier = `bet-${++count}`;
    const request = async (verb: 'bet' | Step['verb'], body: object) => {
      const transport = game.game[verb]!;
      const route = ROUTES.get(transport.path.replace('/_api/casino/', ''));
      const play = (sent: Fields) =>
        route?.step
          ? continueBet(casino, account, id, route.step, sent)
          : placeBet(casino, account, id, sent);
      const reply = await send(transport, { ...body }, (sent) => describeBet(play(sent)));
      return findBet(id, { ...TAKEN, body: reply });
    };
    let bet = await request('bet', findGame(id).identified ? { identifier } : {});
    if (id === 'samurai' && isSamuraiBetOpen(bet)) {
      const playChain = createChains({
        next: () => request('next', { identifier }),
        clock,
        changed() {},
      });
      return playChain(bet, identifier);
    }
    for (let isDelayed = true; bet.active === true; isDelayed = !isDelayed) {
      const stake = { amount: Number(bet.amount), currency: 'btc', identifier };
      const decide = (round: ScriptRound) => code.decideAction(round, { action: 'none' });
      const goOn = HANDS[id];
      assert.ok(goOn, 'HANDS must say how a script goes on with an open hand of this game.');
      const { verb, body } = await goOn({ id: String(bet.id), bet, stake, decide });
      if (isDelayed) await slowDown(game.game[verb]!);
      else bet = await request(verb, body);
    }
    return bet;
  }

  /** Every other round of crash and slide ends at 3.5x, the others at 1x. */
  async function playRound(): Promise<void> {
    count += 1;
    const ended: Fields[] = [];
    await send(game.game.bet, {}, ({ currency, ...sent }) => {
      const placed = (id === 'slide' ? sent.bets : [sent]) as readonly Fields[];
      const pending = placed.map(({ amount, cashoutAt }, place) => {
        const isOut = count % 2 === 0 && Number(cashoutAt) <= 3.5;
        const payoutMultiplier = isOut ? Number(cashoutAt) : 0;
        const bet = { id: `round-${count}-${place}`, gameId: `round-${count}`, amount, cashoutAt, currency };
        const payout = Number(amount) * payoutMultiplier;
        ended.push({ ...bet, payoutMultiplier, payout, result: isOut ? 'autocashout' : 'busted' });
        return { ...bet, payoutMultiplier: 0, payout: 0, result: 'pending' };
      });
      return id === 'slide' ? pending : pending[0]!;
    });
    const settle = id === 'slide' ? code.settleSlideBet : code.settleCrashBet;
    for (const bet of ended) assert.ok(await settle(bet));
    bets.push(...ended);
  }

  return { run, bets };
}

type Answer = (sent: Fields) => Fields | readonly Fields[];

const LONGEST = 3000;

async function playExample(game: ScriptGame, source: string) {
  const { run, bets } = sit(game, openCasino([{}], `an example of ${game.game.id}`));
  await run.play(source);
  assert.equal(run.error, null);
  return bets;
}

for (const { id, title } of GAMES) {
  test(`${title}: both examples play until their goal, and no longer`, async (t) => {
    const game = getScriptGame(id)!;
    const goal = GOALS[id] ?? won;
    for (const source of [getTemplate(id), getNativeTemplate(id)]) {
      const bets = await playExample(game, source);
      const reached = bets.map((bet) => goal(bet, fieldsOf(bet.state)));
      const first = reached.indexOf(true);
      // Slide settles all bets of a round, even those after the one that has won.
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

/** These scripts bet twice as much after a loss. In slide, each bet of a round follows the one in its place. */
const RAISING = [
  {
    name: 'a step that the casino delays brings no question for the next bet',
    id: 'videopoker',
    perRound: 1,
    source: `
      function beforeBet({ lastBet }) {
        return { amount: lastBet?.outcome === 'loss' ? 0.02 : 0.01 };
      }
      function decideAction() {
        return { action: 'draw', hold: [] };
      }
      function afterBet({ run }) {
        return { stop: run.bets === 30 };
      }`,
  },
  {
    name: 'a script decides the next round when it knows all results of the last one',
    id: 'slide',
    perRound: 3,
    source: `
      const stakes = [0.01, 0.01, 0.01];
      function beforeBet() {
        return { settings: { bets: stakes.map((amount) => ({ amount, multiplier: 3 })) } };
      }
      function afterBet({ run }, { slotIndex, outcome }) {
        stakes[slotIndex - 1] = outcome === 'loss' ? 0.02 : 0.01;
        return { stop: run.bets === 30 };
      }`,
  },
] as const;

for (const { name, id, perRound, source } of RAISING) {
  test(name, async () => {
    const bets = await playExample(getScriptGame(id)!, source);
    const hasLost = (bet?: Fields) => Number(bet?.payout) < Number(bet?.amount);
    assert.deepEqual(
      bets.map(({ amount }) => Number(amount)),
      bets.map((_, i) => (hasLost(bets[i - perRound]) ? 0.02 : 0.01)),
    );
  });
}
