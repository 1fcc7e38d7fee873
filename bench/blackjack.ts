// Compares the blackjack strategies over a million rounds with the practice casino's cards. A round here is
// one bet with all its moves. Prints how much of its stakes each strategy loses, which depends on luck, and
// how much it loses by moves that aren't the best.
// node --import tsx bench/blackjack.ts [rounds [strategy...]]
import { blackjack } from '../simulator/games/blackjack.ts';
import { evaluateOptimal } from '../src/window/games/blackjack/basic-strategy.ts';
import { DEFAULT_CHART } from '../src/window/games/blackjack/chart.ts';
import { decide, type StrategyId } from '../src/window/games/blackjack/decide.ts';
import { cardValue } from '../src/window/games/blackjack/hand.ts';
import {
  DEFAULT_RULES,
  deriveLegalActions,
  getActiveHandIndex,
} from '../src/window/games/blackjack/legal-actions.ts';
import { type Move, narrowMoves, type Situation } from '../src/window/games/blackjack/moves.ts';
import { readRound } from '../src/window/games/blackjack/round.ts';
import { STRATEGY_HELP } from '../src/window/games/blackjack/texts.ts';

/** From the hardest to remember to the easiest. The others move like Optimal and only change the stakes. */
const STRATEGIES: readonly StrategyId[] = [
  'optimal',
  'perfect',
  'bjc-great',
  'wizard',
  'bjc-simple',
  'easy',
  'bjc-supereasy',
];

const [count = '1000000', ...named] = process.argv.slice(2);
const rounds = Number(count);
const step = blackjack.steps['blackjack/next']!;

/** Returns the random numbers of a round. Every strategy gets the same cards, so only decisions differ. */
function chanceOf(round: number): () => number {
  let state = Math.imul(round + 1, 0x9e3779b1);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const rules = { ...DEFAULT_RULES, mayDouble: () => true };
const known = new Map<string, ReadonlyMap<Move, number>>();

/** Returns how much worse a move is than the best one, on average. 1 is the first stake of the round. */
function costOf(move: Move, situation: Situation): number {
  const key = JSON.stringify(situation);
  const worth = known.get(key) ?? evaluateOptimal(situation, rules);
  known.set(key, worth);
  return Math.max(...worth.values()) - worth.get(move)!;
}

interface Sums {
  stake: number;
  payout: number;
  givenAway: number;
}

function playRound(strategy: StrategyId, round: number, sums: Sums): void {
  const chance = chanceOf(round);
  const next = () => blackjack.draw(chance);
  let hand = blackjack.open(null, next);
  for (;;) {
    const { active, stakes = 1, pays, state } = blackjack.show(hand);
    if (!active) {
      sums.stake += stakes;
      sums.payout += pays;
      return;
    }
    const bet = { id: 'a', active, currency: 'usdt', amount: stakes, payout: 0, payoutMultiplier: 0, state };
    const table = readRound(bet)!;
    const { cards } = table.player[getActiveHandIndex(table)]!;
    const situation = {
      cards: cards.map(cardValue),
      dealer: cardValue(table.dealer.cards[0]!),
      handCount: table.player.length,
    };
    const legal = deriveLegalActions(table);
    const action = decide({ strategy, doubleMode: 'any', chart: DEFAULT_CHART }, { ...situation, legal })!;
    if (action !== 'noInsurance') {
      const moves = legal as readonly Move[];
      const open = { ...situation, legal: moves };
      sums.givenAway += costOf(action as Move, { ...open, legal: narrowMoves(open, rules) });
    }
    hand = step.play(hand, { action }, next);
  }
}

for (const strategy of named.length ? (named as StrategyId[]) : STRATEGIES) {
  const sums = { stake: 0, payout: 0, givenAway: 0 };
  for (let round = 0; round < rounds; round++) playRound(strategy, round, sums);
  const lost = ((sums.stake - sums.payout) / sums.stake) * 100;
  const givenAway = (sums.givenAway / rounds) * 100;
  const title = STRATEGY_HELP[strategy].title.padEnd(20);
  console.log(
    `${title}loses ${lost.toFixed(3)} % of its stakes, gives away ${givenAway.toFixed(3)} % of its bet`,
  );
}
