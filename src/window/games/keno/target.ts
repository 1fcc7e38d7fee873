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
  /** Another line of the payout table: the target stays if the line has it, else it becomes the highest. */
  offer(payouts: readonly number[]): void;
  choose(hits: number): void;
  read(): Target | null;
  /** Whether a result ends the run, measured against the target that stood when it came. */
  judge(result: Target, target: Target | null): LocalRule;
}

/** The stop rule on a line of the payout table. */
export function createTarget(): KenoTarget {
  const select = selectInput('kenoTargetSelect', []);
  select.classList.add('keno-select');
  const orBetter = checkBox('kenoTargetStop', 'Stop at target or better');
  const exactly = checkBox('kenoTargetExact', 'Stop exact target');
  exclusive(orBetter.input, exactly.input);
  const changed = new Emitter<void>();
  const isOn = () => orBetter.input.checked || exactly.input.checked;

  /** Whoever names a target wants to stop there. */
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
