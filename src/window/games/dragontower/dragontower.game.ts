import { fieldsOf } from '../../../common/json.ts';
import type { Outcome } from '../kit/bet.ts';
import { createDifficultyRounds } from '../kit/controls/difficulty-rounds.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import {
  type Ascent,
  type Climb,
  clickTile,
  fitClimb,
  type PickTile,
  randomClimb,
  readAscent,
  readClimb,
  TOWERS,
  widthOf,
} from './model.ts';
import { createTower } from './tower.ts';

interface TowerChoices {
  readonly difficulty: string;
  readonly eggs: Climb;
}

interface TowerResult extends Outcome, TowerChoices {
  readonly ascent: Ascent;
  readonly isHit: boolean;
}

const pickTile: PickTile = (width) => Math.floor(Math.random() * width);

export const game = intervalGame<TowerChoices, TowerResult>({
  id: 'dragontower',
  columns: ['BetId', 'Difficulty', 'Target', 'Reached', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'dragon-results-grid',
  amount: { id: 'dragonAmount' },

  build(screen, { unit }) {
    const way = createDifficultyRounds({
      name: 'dragon',
      ways: TOWERS,
      difficulty: 'easy',
      caption: (round) => `Round ${round}`,
    });
    const tower = createTower();
    const width = () => widthOf(way.difficulty);
    let eggs: Climb = [0];

    const choose = (climb: Climb) => {
      eggs = climb;
      way.show(eggs.length);
      screen.summary.textContent = way.summary();
      tower.show(eggs);
    };
    const build = () => {
      tower.build(width(), way.pays());
      choose(fitClimb(eggs, width(), pickTile));
    };
    tower.clicked.listen(({ row, tile }) => choose(clickTile(eggs, row, tile, width(), pickTile)));
    way.changed.listen((what) => {
      if (what === 'difficulty') build();
      else if (way.rounds !== eggs.length) choose(randomClimb(way.rounds, width(), pickTile));
    });
    build();

    screen.stage.classList.add('dragon-stage');
    screen.stage.append(tower.element);
    screen.addControl(...way.rows);
    screen.addStopRule(way.stopRow);

    return {
      settings: {
        ...way.settings,
        // The player counts the columns from 1.
        columns: {
          read: () => eggs.map((tile) => tile + 1),
          write: (columns) => choose(readClimb(columns, width()) ?? eggs),
        },
      },
      choices: () => ({ difficulty: way.difficulty, eggs }),
      request: ({ difficulty, eggs }, { amount, currency, identifier }) => ({
        amount,
        currency,
        identifier,
        difficulty,
        eggs,
      }),
      read(bet, basics, _choices, request) {
        const { eggs, ...chosen } = request as TowerChoices;
        const state = fieldsOf(bet.state);
        const difficulty = String(state.difficulty || chosen.difficulty).toLowerCase();
        const ascent = readAscent(difficulty, Number(state.currentRound) || 0, basics.multiplier);
        const isHit = ascent.lostRow === null && ascent.passed >= eggs.length;
        return { ...basics, difficulty, eggs, ascent, isHit, side: isHit ? 'win' : 'loss' };
      },
      row: ({ amount, payout, currency, difficulty, eggs, ascent: { passed, worth }, isHit }) => [
        difficulty,
        String(eggs.length),
        passed > 0 ? `${passed} (${worth.toFixed(2)}x)` : '0',
        `${(isHit ? worth : 0).toFixed(2)}x`,
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ isHit }) => way.judge(isHit),
      draw: (result) => tower.show(eggs, result),
    };
  },
});
