import type { Outcome } from '../kit/bet.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createSnakeControls, type SnakeChoices } from './controls.ts';
import { readRolls, SNAKES_DIFFICULTIES } from './model.ts';
import { createSnakeStage, type SnakeShown } from './stage.ts';

type SnakeResult = Outcome & SnakeShown;

export const game = strictGame<SnakeChoices, SnakeResult>({
  id: 'snake',
  columns: ['BetId', 'Difficulty', 'Rolls', 'Reached', 'Target', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'snake-results-grid',
  advice: 'Check amount, target, difficulty and rolls.',

  build(screen, { unit }) {
    const controls = createSnakeControls();
    const stage = createSnakeStage(screen.summary);
    screen.stage.classList.add('snake-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...controls.rows);
    screen.addStopRule(...controls.stopRows);

    const reset = () => {
      screen.allowStart(controls.isPlayable());
      stage.reset(controls.read());
    };
    controls.changed.listen(reset);
    reset();

    return {
      settings: controls.settings,
      mayStart: controls.isPlayable,
      choices() {
        const choices = controls.read();
        return controls.isPlayable() && choices.target >= 1 ? choices : null;
      },
      request: ({ difficulty, rollCount }, { currency, amount, identifier }) => ({
        currency,
        amount,
        identifier,
        difficulty,
        rollCount,
      }),
      read(bet, basics, { target, stopRule }, request) {
        const { difficulty, rollCount } = request as SnakeChoices;
        const { multiplier } = basics;
        const rolls = readRolls(bet.state, rollCount, multiplier);
        if (!rolls) return null;
        // The multiplier is a product of several tiles, so its last digits may not be exact.
        const isMet = Math.abs(multiplier - target) <= 1e-7;
        return {
          ...basics,
          ...rolls,
          difficulty,
          rollCount,
          target,
          stopRule,
          side: multiplier > 0 ? 'win' : 'loss',
          isTargetHit: multiplier > 0 && (isMet || (stopRule !== 'exact' && multiplier > target)),
        };
      },
      row: ({ amount, payout, currency, multiplier, difficulty, rollCount, played, reached, target }) => [
        SNAKES_DIFFICULTIES[difficulty].name,
        `${played.length}/${rollCount}`,
        formatTimes(reached),
        formatTimes(target),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule !== null, matched: isTargetHit }),
      draw: stage.show,
      running: controls.lock,
    };
  },
});
