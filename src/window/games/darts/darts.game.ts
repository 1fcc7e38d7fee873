import type { Level } from '../../../common/choices.ts';
import { type Fields, fieldsOf } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { capitalize, selectInput } from '../kit/controls/fields.ts';
import { createLevelSelect, isLevel } from '../kit/controls/levels.ts';
import {
  createMultiplierChips,
  createMultiplierStop,
  offerMultipliers,
} from '../kit/controls/multiplier-stop.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { createPace } from '../kit/motion.ts';
import { formatTimes, type MultiplierRule, meetsRule } from '../kit/multipliers.ts';
import { createTotal } from '../kit/total.ts';
import { recordsWithin } from '../kit/unnamed.ts';
import { createDartsDrawing } from './board.ts';
import { BOARDS, COLORS, spotOf } from './model.ts';

interface DartsChoices {
  readonly level: Level;
  readonly stopRule: MultiplierRule;
}

interface Throw {
  readonly level: Level;
  readonly distance: number;
  readonly rotation: number;
}

interface DartsResult extends Outcome, Throw {
  readonly stopRule: MultiplierRule;
  readonly isTargetHit: boolean;
}

/** The multiplier of a field of the board, for example "0.5x". */
const formatField = (multiplier: number) => `${multiplier}x`;

export const game = strictGame<DartsChoices, DartsResult>({
  id: 'darts',
  idPrefix: 'dart',
  columns: ['BetId', 'Difficulty', 'Target', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'dart-results-grid',
  advice: 'Check amount, difficulty and stop multiplier.',

  build(screen, { unit }) {
    const difficulty = createLevelSelect('dartDifficulty');
    const target = selectInput('dartTarget', []);
    const stop = createMultiplierStop({
      ids: { target: target.id, exact: 'dartStopTarget', minimum: 'dartStopAtLeast' },
      captions: { target: 'Stop Multiplier', exact: 'Stop on exact multiplier' },
      control: target,
    });
    const picture = createDartsDrawing();
    const board = element(
      'div',
      { id: 'dartBoard', class: 'dart-board', role: 'img', 'aria-label': 'Dart board' },
      picture.element,
    );
    const total = createTotal('dartResult');
    const chips = createMultiplierChips(stop, {
      label: 'Stop multiplier',
      chipClass: 'dart-multiplier',
      format: formatField,
    });
    screen.stage.classList.add('dart-stage');
    screen.stage.append(board, total.element, chips.element);
    screen.addControl(difficulty.row);
    screen.addStopRule(...stop.rows);

    const pace = createPace();
    let shown: Level | null = null;
    const show = (level: Level) => {
      screen.summary.textContent = capitalize(level);
      if (level !== shown) picture.show(level);
      shown = level;
    };
    const reset = () => {
      const level = difficulty.level() ?? 'easy';
      const { multipliers } = BOARDS[level];
      offerMultipliers(target, multipliers, formatField);
      chips.show(multipliers.map((multiplier, place) => ({ multiplier, color: COLORS[place] })));
      total.reset();
      show(level);
    };
    difficulty.select.addEventListener('change', reset);
    reset();
    stop.settings.stopExact!.write(true);

    return {
      settings: { difficulty: difficulty.setting, ...stop.settings },
      choices() {
        const level = difficulty.level();
        const stopRule = stop.rule();
        return level && BOARDS[level].multipliers.includes(stopRule.target) ? { level, stopRule } : null;
      },
      request: ({ level }, { amount, currency, identifier }) => ({
        currency,
        amount,
        identifier,
        difficulty: level,
      }),
      read: (bet, basics, { stopRule }) => ({
        ...basics,
        ...readThrow(bet),
        stopRule,
        side: basics.multiplier >= 1 ? 'win' : 'loss',
        isTargetHit: meetsRule(basics.multiplier, stopRule),
      }),
      row: ({ amount, payout, currency, multiplier, level, stopRule }) => [
        capitalize(level),
        `${stopRule.mode === 'minimum' ? '≥ ' : ''}${formatTimes(stopRule.target)}`,
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule.mode !== '', matched: isTargetHit }),
      draw({ level, multiplier, distance, rotation }) {
        const duration = pace();
        show(level);
        picture.hit(spotOf(level, multiplier, rotation), duration);
        total.show(multiplier, duration);
        if (level === difficulty.level()) chips.light(multiplier);
        Object.assign(board.dataset, { distance, rotation, payoutMultiplier: multiplier });
        board.setAttribute('aria-label', `Dart board, ${capitalize(level)}, ${formatTimes(multiplier)}`);
      },
    };
  },
});

/**
 * One record of the bet has the difficulty and the angle. The distance from the middle is in the bet's state,
 * as its first number apart from the angle.
 */
function readThrow(bet: Fields): Throw {
  const board = recordsWithin(bet).find((record) => 'difficulty' in record && 'rotation' in record);
  const { rotation: _, ...state } = fieldsOf(bet.state);
  const distance = Object.values(state).map(parseAmount).find(Number.isFinite);
  const rotation = parseAmount(board?.rotation);
  if (!isLevel(board?.difficulty) || Number.isNaN(rotation) || distance === undefined) {
    throw new Error('the casino’s answer does not say where the dart hit.');
  }
  return { level: board.difficulty, rotation, distance };
}
