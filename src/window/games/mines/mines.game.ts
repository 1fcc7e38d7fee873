import { fieldsOf } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { createPayoutStop } from '../kit/controls/payout-stop.ts';
import { type Picks, readPicks } from '../kit/controls/picks.ts';
import { numberSetting } from '../kit/driver.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { formatTimes, nearestHundredth } from '../kit/multipliers.ts';
import { multiplierPill } from '../kit/roll-history.ts';
import { createMinesBoard } from './board.ts';
import { createMinesControls } from './controls.ts';
import { FIELDS, minesMultiplier } from './model.ts';

interface MinesChoices {
  readonly minesCount: number;
  readonly fields: Picks;
}

interface MinesResult extends Outcome, MinesChoices {
  /** The fields with a mine. */
  readonly mines: Picks;
}

export const game = intervalGame<MinesChoices, MinesResult>({
  id: 'mines',
  columns: ['BetId', 'Fields', 'Result', 'Mines / Picks', 'Multiplier', 'Payout'],
  gridClass: 'keno-results-grid',

  build(screen, { unit }) {
    const board = createMinesBoard();
    const controls = createMinesControls(Math.random);
    const stop = createPayoutStop('minesStopPayout');
    screen.stage.classList.add('mines-stage');
    screen.stage.append(board.element);
    screen.addControl(...controls.rows);
    screen.addStopRule(stop.row);
    board.clicked.listen(controls.toggle);
    const showChoice = () => {
      board.select(controls.fields());
      stop.offer(nearestHundredth(minesMultiplier(controls.minesCount(), controls.fields().length)));
    };
    controls.changed.listen(showChoice);
    showChoice();

    return {
      settings: {
        mines: numberSetting(controls.mines),
        fields: {
          read: controls.fields,
          write: (fields) => controls.select(readPicks(fields, FIELDS)),
        },
        stopPayout: stop.setting,
      },
      choices: () => ({ minesCount: controls.minesCount(), fields: controls.fields() }),
      request: ({ minesCount, fields }, { amount, currency, identifier }) => ({
        amount,
        currency,
        identifier,
        minesCount,
        fields,
      }),
      read(bet, basics, _choices, request) {
        const { minesCount, fields } = request as MinesChoices;
        const mines = readPicks(fieldsOf(bet.state).mines, FIELDS);
        return { ...basics, minesCount, fields, mines, side: basics.multiplier > 0 ? 'win' : 'loss' };
      },
      row: ({ fields, mines, minesCount, multiplier, payout, currency }) => [
        fields.map((field) => field + 1).join(', '),
        element(
          'span',
          { class: 'keno-result-cells' },
          ...fields.map((field) => {
            const look = mines.includes(field) ? 'keno-result-miss' : 'keno-result-hit';
            return element('span', { class: look }, String(field + 1));
          }),
        ),
        `${minesCount} / ${fields.length}`,
        formatTimes(nearestHundredth(multiplier)),
        unit.formatMoneyCell(payout, currency),
      ],
      // 1.125 is shown as "1.13x", so a run that stops at 1.13 must stop here too.
      localRule: ({ multiplier }) => stop.judge(Math.max(multiplier, nearestHundredth(multiplier))),
      draw: ({ fields, mines }) => board.open(fields, mines),
      pill: ({ multiplier }) => multiplierPill(nearestHundredth(multiplier)),
    };
  },
});
