import { fieldsOf } from '../../../common/json.ts';
import type { Outcome } from '../kit/bet.ts';
import { createDifficultyRounds, requestWay, type WayChoice } from '../kit/controls/difficulty-rounds.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { moneyPair } from '../kit/money-pair.ts';
import { formatGrouped } from '../kit/multipliers.ts';
import { multiplierPill } from '../kit/roll-history.ts';
import { PUMPS, type Pumping, readPumping } from './model.ts';
import { createPumpStage } from './stage.ts';

interface PumpResult extends Outcome, WayChoice {
  readonly pumping: Pumping;
}

export const game = intervalGame<WayChoice, PumpResult>({
  id: 'pump',
  columns: ['BetId', 'Difficulty / Target / Pop', 'Reached', 'Multiplier', ['Bet Size', 'Payout']],
  gridClass: 'pump-results-grid',

  build(screen, { unit }) {
    const way = createDifficultyRounds({ name: 'pump', ways: PUMPS, difficulty: 'easy' });
    const stage = createPumpStage(way, screen.summary);
    screen.stage.classList.add('pump-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...way.rows);
    screen.addStopRule(way.stopRow);
    way.changed.listen(() => stage.draw());

    return {
      settings: way.settings,
      choices: way.choice,
      request: requestWay,
      read(bet, basics, _choice, request) {
        const { round, ...chosen } = request as WayChoice;
        const state = fieldsOf(bet.state);
        const difficulty = String(state.difficulty || chosen.difficulty).toLowerCase();
        const won = basics.multiplier > 0 || basics.payout > 0;
        const pumping = readPumping(difficulty, round, { won, popPoint: Number(state._popPoint) || 0 });
        return { ...basics, difficulty, round, pumping, side: won ? 'win' : 'loss' };
      },
      row: ({ amount, payout, currency, difficulty, round, pumping }) => [
        `${difficulty} / ${round} / ${pumping.popPoint}`,
        String(pumping.reached),
        formatGrouped(pumping.worth),
        moneyPair(unit.formatMoneyCell(amount, currency), unit.formatMoneyCell(payout, currency)),
      ],
      localRule: ({ pumping }) => way.judge(pumping.won),
      draw: ({ pumping }) => stage.draw(pumping),
      pill: ({ multiplier }) => ({ ...multiplierPill(multiplier), text: formatGrouped(multiplier) }),
    };
  },
});
