import { Emitter, type Signal } from '../../../../common/signal.ts';
import { actionButton, element } from '../../../dom.ts';
import { refuse, tellTyped, typedText } from '../../../typing.ts';
import { checkSetting, numberSetting, type Setting } from '../driver.ts';
import {
  cutMultiplier,
  formatTimes,
  isSameMultiplier,
  type MultiplierRule,
  reaches,
} from '../multipliers.ts';
import { readWhole } from '../numbers.ts';
import { walkWithArrows } from './arrow-keys.ts';
import { checkBox, exclusive, field, NEVER_MET, numberInput, showInUse } from './fields.ts';

export interface MultiplierStopOptions {
  readonly ids: { readonly target: string; readonly exact: string; readonly minimum: string };
  readonly captions?: { readonly target?: string; readonly exact?: string; readonly minimum?: string };
  /** Replaces the number field, for example by a select with the possible multipliers. */
  readonly control?: HTMLInputElement | HTMLSelectElement;
}

export interface MultiplierStop {
  readonly rows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  rule(): MultiplierRule;
  /**
   * Sets the possible results, and marks a target that none of them meets. `most`: the highest payout, if a
   * bet can bring several results.
   */
  offer(results: readonly number[], most?: number): void;
  /** Sets the target as if the player had typed it. The rule itself stays on or off. */
  aim(multiplier: number): void;
}

/** Ends a run at a multiplier: at exactly this one, or at this one and all above. */
export function createMultiplierStop({ ids, captions, control }: MultiplierStopOptions): MultiplierStop {
  const target = control ?? numberInput({ id: ids.target, value: '', min: 0, isOptional: true });
  const exact = checkBox(ids.exact, captions?.exact ?? 'Stop Exact Multiplier');
  const minimum = checkBox(ids.minimum, captions?.minimum ?? 'Stop Multiplier or Higher');
  exclusive(exact.input, minimum.input);
  const changed = new Emitter();

  const rule = (): MultiplierRule => ({
    mode: exact.input.checked ? 'exact' : minimum.input.checked ? 'minimum' : '',
    target: readWhole(typedText(target)),
  });
  let canBeMet = (_rule: MultiplierRule) => true;
  const mark = () => {
    const isOn = rule().mode !== '';
    showInUse(target, isOn);
    markTarget(target, isOn, () => canBeMet(rule()));
  };
  const check = () => {
    mark();
    changed.emit();
  };
  for (const control of [target, exact.input, minimum.input]) control.addEventListener('change', check);
  mark();

  return {
    rows: [field(captions?.target ?? 'Stop', target), exact.row, minimum.row],
    changed,
    settings: {
      stopMultiplier: numberSetting(target),
      stopExact: checkSetting(exact.input),
      stopMinimum: checkSetting(minimum.input),
    },
    rule,
    offer(results, most = Math.max(...results)) {
      canBeMet = ({ mode, target }) =>
        mode === 'exact' ? results.some((one) => isSameMultiplier(one, target)) : reaches(most, target);
      mark();
    },
    aim(multiplier) {
      target.value = String(multiplier);
      tellTyped(target);
    },
  };
}

/** Marks the target of a stop rule if it is missing, or if no result can meet it. */
export function markTarget(
  target: HTMLInputElement | HTMLSelectElement,
  isOn: boolean,
  canBeMet: (target: number) => boolean,
): void {
  const text = typedText(target);
  const value = readWhole(text);
  if (!text) refuse(target, isOn ? 'Enter the multiplier to stop at.' : '');
  // The field itself refuses a text that is no multiplier.
  else if (value >= 0) refuse(target, isOn && !canBeMet(value) ? NEVER_MET : '');
}

/** Fills a select with multipliers. Keeps the player's choice if possible, or else chooses the last one. */
export function offerMultipliers(
  select: HTMLSelectElement,
  multipliers: readonly number[],
  format = formatTimes,
): void {
  const chosen = Number(select.value || Number.NaN);
  select.replaceChildren(...multipliers.map((value) => element('option', { value }, format(value))));
  select.value = String(multipliers.includes(chosen) ? chosen : multipliers.at(-1));
}

export interface Chip {
  readonly multiplier: number;
  readonly color?: string;
  /** A second text, for example the chance. */
  readonly more?: string;
  readonly picture?: Element;
  readonly data?: Readonly<Record<`data-${string}`, string | number>>;
}

export interface MultiplierChips {
  readonly element: HTMLElement;
  /** `most`: the highest payout, if a bet can bring several of these multipliers. */
  show(chips: readonly Chip[], most?: number): void;
  /** Marks the chip with the payout of the last bet. */
  light(multiplier: number): void;
}

/** Shows the possible multipliers as buttons. A click sets the target of the stop rule. */
export function createMultiplierChips(
  stop: MultiplierStop,
  options: {
    readonly id?: string;
    readonly label: string;
    readonly chipClass: string;
    readonly format?: (multiplier: number) => string;
  },
): MultiplierChips {
  const { id, label, chipClass, format = formatTimes } = options;
  const root = element('div', { id, class: 'multiplier-chips', role: 'group', 'aria-label': label });
  const forEach = (mark: (chip: HTMLButtonElement, multiplier: number) => void) => {
    for (const chip of root.querySelectorAll('button')) mark(chip, Number(chip.dataset.multiplier));
  };
  const mark = () => {
    const { mode, target } = stop.rule();
    showInUse(root, mode !== '');
    forEach((chip, own) => chip.setAttribute('aria-pressed', String(isSameMultiplier(own, target))));
  };
  stop.changed.listen(mark);
  return {
    element: root,
    show(chips, most) {
      const results = chips.map(({ multiplier }) => multiplier);
      if (results.length > 0) stop.offer(results, most);
      const buttons = chips.map(({ multiplier, color, more, picture, data }) => {
        const text = format(multiplier);
        const chip = actionButton(
          () => stop.aim(multiplier),
          {
            class: `multiplier-chip number ${chipClass}`,
            'data-multiplier': multiplier,
            'aria-label': `Stop at ${text}${more ? `, ${more}` : ''}`,
            ...data,
          },
          ...(picture ? [picture] : []),
          text,
          ...(more ? [element('small', {}, more)] : []),
        );
        if (color) chip.style.setProperty('--chip-color', color);
        return chip;
      });
      walkWithArrows(buttons, buttons.length);
      root.replaceChildren(...buttons);
      mark();
    },
    light(multiplier) {
      const paid = cutMultiplier(multiplier);
      forEach((chip, own) => chip.classList.toggle('active', isSameMultiplier(own, paid)));
    },
  };
}
