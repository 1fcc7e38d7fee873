import type { Level } from '../../../common/choices.ts';
import { fieldsOf } from '../../../common/json.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import type { Outcome } from '../kit/bet.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes, reaches } from '../kit/multipliers.ts';
import { createTarotControls } from './controls.ts';
import { isSoundStop, meetsStop, positions, readSpread, type Spread, type TarotStop } from './model.ts';
import { createTarotStage } from './stage.ts';

interface TarotChoices {
  readonly level: Level;
  readonly stop: TarotStop;
}

interface TarotResult extends Outcome, TarotChoices {
  readonly spread: Spread;
  readonly isTargetHit: boolean;
}

export const game = strictGame<TarotChoices, TarotResult>({
  id: 'tarot',
  columns: ['BetId', 'Difficulty', 'Left', 'Middle', 'Right', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'tarot-results-grid',
  advice: 'Check amount, difficulty and stop settings.',

  build(screen, { unit }) {
    const { difficulty, settings, stopRows, stop } = createTarotControls();
    const stage = createTarotStage(screen.summary);
    screen.stage.classList.add('tarot-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(difficulty.row);
    screen.addStopRule(...stopRows);
    const reset = () => stage.reset(difficulty.level() ?? 'easy');
    difficulty.select.addEventListener('change', reset);
    reset();

    return {
      settings,
      choices() {
        const level = difficulty.level();
        return level && isSoundStop(stop(), level) ? { level, stop: stop() } : null;
      },
      request: ({ level }, { amount, currency, identifier }) => ({
        amount,
        currency,
        difficulty: level,
        identifier,
      }),
      read(bet, basics, { level, stop }) {
        const state = fieldsOf(bet.state);
        const spread = readSpread(state);
        if (!spread || state.difficulty !== level) return null;
        if (normalizeCurrency(bet.currency) !== basics.currency) return null;
        return {
          ...basics,
          level,
          stop,
          spread,
          side: reaches(basics.multiplier, 1) ? 'win' : 'loss',
          isTargetHit: meetsStop(stop, basics.multiplier, spread),
        };
      },
      row: ({ amount, payout, currency, multiplier, level, spread }) => [
        capitalize(level),
        ...positions.map((position) => formatTimes(spread[position].multiplier)),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ stop, isTargetHit }) => ({ enabled: stop.mode !== '', matched: isTargetHit }),
      draw: ({ level, spread, multiplier }) => stage.turn(level, spread, multiplier),
    };
  },
});
