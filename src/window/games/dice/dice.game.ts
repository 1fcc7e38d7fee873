import { fieldsOf } from '../../../common/json.ts';
import { outcomeOfBet } from '../../../common/outcome.ts';
import { parseAmount } from '../../../common/replies.ts';
import { actionButton, element } from '../../dom.ts';
import { isFieldRefused, refuse, typedText, writeField } from '../../typing.ts';
import type { Outcome } from '../kit/bet.ts';
import { createExactRule } from '../kit/controls/exact-rule.ts';
import { checkBox, field, heldControls, numberInput } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting } from '../kit/driver.ts';
import { pieces } from '../kit/loops/identifier.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { allRules } from '../kit/loops/stop-rules.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { readWhole } from '../kit/numbers.ts';
import {
  beats,
  type Condition,
  type DiceChoices,
  MULTIPLIERS,
  multiplierOf,
  paysAtLeast,
  rollMultiplier,
  targetFor,
} from './model.ts';
import { createDiceSlider } from './slider.ts';

interface DiceResult extends Outcome {
  readonly roll: number;
  readonly condition: Condition;
}

export const game = intervalGame<DiceChoices, DiceResult>({
  id: 'dice',
  columns: ['BetId', 'Bet Size', 'Roll', 'Multiplier', 'Payout'],
  gridClass: 'dice-results-grid',
  amount: { digits: 'fixed', hint: '≈', stopHints: '≈' },
  makeIdentifier: pieces(1),
  noToken: 'API Key no disponible.',

  build(screen, { unit }) {
    const slider = createDiceSlider();
    screen.stage.append(slider.element);

    const multiplier = numberInput({
      step: 0.0001,
      min: MULTIPLIERS.lowest,
      max: MULTIPLIERS.highest,
    });
    const followSlider = () => {
      refuse(multiplier, '');
      writeField(multiplier, multiplierOf(slider.choices()).toFixed(4));
    };
    const move = (change: Partial<DiceChoices>) => {
      slider.set(change);
      followSlider();
    };
    const conditions = conditionButtons((condition) => move({ condition }));
    multiplier.addEventListener('change', () => {
      const wanted = readWhole(typedText(multiplier));
      // A number out of range becomes the nearest one. The field shows it, so it is no longer refused.
      if (!Number.isNaN(wanted)) move({ target: targetFor(wanted, slider.choices().condition) });
    });
    slider.moved.listen(followSlider);

    const stopOnTarget = checkBox('stopOnTargetCheck', 'Stop on target multiplier');
    const exact = createExactRule('stopOnResultCheck', 'stopOnResultValue');
    const times = element('span', { class: 'amount-unit', title: 'times the stake' }, '×');
    const held = heldControls(field('Target', multiplier, times), conditions.element);
    screen.addControl(held);
    screen.addStopRule(stopOnTarget.row, exact.row);

    return {
      settings: {
        condition: {
          read: () => slider.choices().condition,
          write: (condition) => conditions.press(condition === 'below' ? 'below' : 'above'),
        },
        multiplier: numberSetting(multiplier),
        target: { read: () => slider.choices().target, write: (target) => move({ target: Number(target) }) },
        stopOnTarget: checkSetting(stopOnTarget.input),
        stopOnExact: checkSetting(exact.input),
      },
      mayStart: exact.isSound,
      // After a refused entry, the slider still has a target, but not one that the player has asked for.
      choices: () => (isFieldRefused(multiplier) ? null : slider.choices()),
      whyNot: () => 'Check the target.',
      request: ({ target, condition }, { identifier, amount, currency }) => ({
        target,
        condition,
        identifier,
        amount,
        currency,
      }),
      read(bet, basics, choices) {
        const state = fieldsOf(bet.state);
        const roll = parseAmount(state.result ?? bet.result);
        if (Number.isNaN(roll)) return null;
        const target = parseAmount(state.target);
        const condition =
          state.condition === 'below' || state.condition === 'above' ? state.condition : choices.condition;
        const settled = { target: Number.isNaN(target) ? choices.target : target, condition };
        const paid = bet.payoutMultiplier === undefined ? multiplierOf(settled) : basics.multiplier;
        return {
          ...basics,
          multiplier: paid,
          roll,
          condition,
          side: beats(roll, settled) ? 'win' : 'loss',
        };
      },
      row: ({ amount, payout, multiplier: paid, currency, roll, condition, side }) => [
        unit.formatMoneyCell(amount, currency),
        `${roll.toFixed(2)} (${timesCell(rollMultiplier(roll, condition))})`,
        side === 'win' ? timesCell(paid) : '-',
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ side, roll, multiplier: paid }, choices) =>
        allRules(
          { enabled: stopOnTarget.input.checked, matched: side === 'win' && paysAtLeast(paid, choices) },
          { enabled: exact.isOn(), matched: exact.results.matches(roll) },
        ),
      draw: ({ roll, amount, payout, multiplier: paid }) =>
        slider.showRoll(roll, outcomeOfBet(amount, payout, paid)),
      pill: ({ roll }) => ({ text: roll.toFixed(2) }),
      running(isRunning) {
        held.disabled = isRunning;
        slider.lock(isRunning);
      },
    };
  },
});

const timesCell = (multiplier: number) => (multiplier > 0 ? formatTimes(multiplier) : '-');

function conditionButtons(choose: (condition: Condition) => void) {
  const buttons = (['below', 'above'] as const).map((value) => {
    const caption = value === 'below' ? 'Below' : 'Above';
    return actionButton(() => press(value), { class: 'dice-condition-button', 'data-value': value }, caption);
  });
  const press = (condition: Condition) => {
    for (const button of buttons) {
      const isActive = button.dataset.value === condition;
      button.classList.toggle('active', isActive);
      button.setAttribute('aria-pressed', String(isActive));
    }
    choose(condition);
  };
  press('above');
  const row = element(
    'div',
    { class: 'dice-condition' },
    element('span', { class: 'label' }, 'Condition'),
    element('div', { class: 'segmented' }, ...buttons),
  );
  return { element: row, press };
}
