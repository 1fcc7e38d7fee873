import { fieldsOf } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import type { Outcome } from '../kit/bet.ts';
import { createDifficultyRounds, requestWay, type WayChoice } from '../kit/controls/difficulty-rounds.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { moneyPair } from '../kit/money-pair.ts';
import { ROADS } from './roads.ts';
import { type Crossing, createChickenStage } from './stage.ts';

interface ChickenResult extends Outcome {
  readonly difficulty: string;
  readonly crossing: Crossing;
}

export const game = intervalGame<WayChoice, ChickenResult>({
  id: 'chicken',
  columns: ['BetId', 'Difficulty', 'Target / Death / Reached', 'Multiplier', ['Bet Size', 'Payout']],
  gridClass: 'chicken-results-grid',

  build(screen, { unit }) {
    const way = createDifficultyRounds({
      name: 'chicken',
      ways: ROADS,
      difficulty: 'expert',
      caption: (round) => `Round ${round}`,
    });
    const stage = createChickenStage(way, screen.summary);
    screen.stage.classList.add('chicken-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...way.rows);
    screen.addStopRule(way.stopRow);
    way.changed.listen(() => stage.draw());

    return {
      settings: way.settings,
      choices: way.choice,
      request: requestWay,
      read(bet, basics, _choice, request) {
        const { round: target, difficulty } = request as WayChoice;
        const state = fieldsOf(bet.state);
        const deathPoint = Number(state._deathPoint) || 0;
        const reached = Math.max(0, deathPoint - 1);
        const won = basics.multiplier > 0 || basics.payout > 0 || reached >= target;
        const worth = reached > 0 ? parseAmount(state.payoutMultiplier) || 0 : 0;
        return {
          ...basics,
          difficulty: String(state.difficulty || difficulty).toLowerCase(),
          crossing: { won, deathPoint, reached, target, worth },
          side: won ? 'win' : 'loss',
        };
      },
      row: ({ amount, payout, currency, difficulty, crossing }) => [
        difficulty,
        `R${crossing.target} / ${crossing.deathPoint} / ${crossing.reached}`,
        `${crossing.worth.toFixed(2)}x`,
        moneyPair(unit.formatMoneyCell(amount, currency), unit.formatMoneyCell(payout, currency)),
      ],
      localRule: ({ crossing }) => way.judge(crossing.won),
      draw: ({ crossing }) => stage.draw(crossing),
    };
  },
});
