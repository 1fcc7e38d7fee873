import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import type { LocalRule } from '../kit/bet.ts';
import { checkBox, exclusive, field, selectInput } from '../kit/controls/fields.ts';
import { checkSetting, type Setting, textSetting } from '../kit/driver.ts';
import { reaches, readTarget, type Target, targetText } from './model.ts';

export interface KenoTarget {
  readonly row: HTMLElement;
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  /** Offers the payouts of the current picks. Chooses the highest one if the old target is not among them. */
  offer(payouts: readonly number[]): void;
  choose(hits: number): void;
  read(): Target | null;
  /** `target`: the player's target when the result came. */
  judge(result: Target, target: Target | null): LocalRule;
}

/** The stop rule for a number of hits. */
export function createTarget(): KenoTarget {
  const select = selectInput('kenoTargetSelect', []);
  select.classList.add('keno-select');
  const orBetter = checkBox('kenoTargetStop', 'Stop at target or better');
  const exactly = checkBox('kenoTargetExact', 'Stop exact target');
  exclusive(orBetter.input, exactly.input);
  const changed = new Emitter<void>();
  const isOn = () => orBetter.input.checked || exactly.input.checked;

  /** Choosing a target also turns on the stop rule. So does a new list of targets. */
  const settle = () => {
    if (select.value && !isOn()) orBetter.input.checked = true;
    changed.emit();
  };
  select.addEventListener('change', settle);

  return {
    row: element(
      'div',
      { class: 'keno-target-row' },
      field('Target', select),
      element('div', { class: 'keno-target-controls' }, orBetter.row, exactly.row),
    ),
    changed,
    settings: {
      target: textSetting(select),
      stopAtTarget: checkSetting(orBetter.input),
      stopExactTarget: checkSetting(exactly.input),
    },
    offer(payouts) {
      const before = select.value;
      const options = payouts.slice(1).map((multiplier, i) => {
        const value = targetText({ hits: i + 1, multiplier });
        return element('option', { value }, `${multiplier.toFixed(2)}x`);
      });
      select.replaceChildren(...options);
      select.disabled = options.length === 0;
      select.value = (options.find(({ value }) => value === before) ?? options.at(-1))?.value ?? '';
      settle();
    },
    choose(hits) {
      select.selectedIndex = hits - 1;
      settle();
    },
    read: () => readTarget(select.value),
    judge: (result, target) => ({
      enabled: isOn(),
      matched: target !== null && reaches(result, target, exactly.input.checked),
    }),
  };
}
