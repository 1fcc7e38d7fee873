import { fieldsOf } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import { refuse, writeField } from '../../typing.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { numberInput } from '../kit/controls/fields.ts';
import { createMultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { allRules } from '../kit/loops/stop-rules.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { drawGem } from './gem.ts';
import { isSameInHundredths } from './model.ts';
import { createPatternControls } from './pattern.ts';
import { createDiamondsStage } from './stage.ts';

interface DiamondsResult extends Outcome {
  readonly hand: readonly string[];
  /** Judged by the player's pattern at the moment when the result came. */
  readonly isPatternMet: boolean;
}

export const game = intervalGame<object, DiamondsResult>({
  id: 'diamonds',
  columns: ['BetId', 'Bet', 'Hand', 'Multiplier', 'Payout'],
  gridClass: 'diamonds-results-grid',
  amount: { digits: 'fixed', hint: '≈', stopHints: '≈' },

  build(screen, { unit }) {
    const target = numberInput({
      id: 'diamondsStopMultiplier',
      value: '',
      min: 0,
      step: 0.01,
      isOptional: true,
    });
    const stop = createMultiplierStop({
      ids: { target: target.id, exact: 'stopMultiplierExact', minimum: 'stopMultiplierCheck' },
      captions: {
        target: 'Multiplier',
        exact: 'Stop on exact multiplier',
        minimum: 'Stop on multiplier or better',
      },
      control: target,
    });
    const pattern = createPatternControls();
    const stage = createDiamondsStage(stop);
    screen.stage.classList.add('diamonds-stage');
    screen.stage.append(...stage.elements);
    screen.addStopRule(...pattern.rows, element('div', { class: 'diamonds-stop-controls' }, ...stop.rows));

    const syncTarget = () => {
      target.disabled = stop.rule().mode === '';
    };
    stop.changed.listen(syncTarget);
    syncTarget();
    // A click on a payout also turns on the stop rule for it.
    stage.payouts.addEventListener('click', (event) => {
      if (!(event.target as Element).closest('button')) return;
      writeField(target, stop.rule().target.toFixed(2));
      if (stop.rule().mode === '') stop.settings.stopMinimum!.write(true);
    });

    const judgeMultiplier = (multiplier: number): LocalRule => {
      const { mode, target } = stop.rule();
      const matched = mode === 'exact' ? isSameInHundredths(multiplier, target) : multiplier >= target;
      return { enabled: mode !== '' && target > 0, matched };
    };

    return {
      settings: { ...pattern.settings, ...stop.settings },
      // Only Start checks this. During a run, the player ticks the box before typing the multiplier.
      mayStart() {
        const { mode, target: multiplier } = stop.rule();
        const isSound = mode === '' || multiplier > 0;
        refuse(target, isSound ? '' : 'Enter a multiplier above 0 to stop at.');
        if (!isSound) target.focus();
        return isSound;
      },
      choices: () => ({}),
      request: (_choices, { currency, amount }) => ({ currency, amount }),
      read(bet, basics) {
        const { hand: drawn } = fieldsOf(bet.state);
        const hand = Array.isArray(drawn) ? drawn.map(String) : [];
        return {
          ...basics,
          hand,
          isPatternMet: pattern.isOn() && pattern.matches(hand),
          side: basics.payout > basics.amount ? 'win' : 'loss',
        };
      },
      row: ({ amount, payout, currency, multiplier, hand }) => [
        unit.formatMoneyCell(amount, currency),
        element(
          'span',
          { class: 'diamonds-hand', 'data-cell': 'hand' },
          ...(hand.length ? hand.map(drawGem) : ['-']),
        ),
        formatTimes(multiplier),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ multiplier, isPatternMet }) =>
        allRules({ enabled: pattern.isOn(), matched: isPatternMet }, judgeMultiplier(multiplier)),
      draw: ({ hand, multiplier }) => stage.show(hand, multiplier),
    };
  },
});
