import { element } from '../../../dom.ts';
import { typedText } from '../../../typing.ts';
import type { LocalRule } from '../bet.ts';
import { numberSetting, type Setting } from '../driver.ts';
import { reaches } from '../multipliers.ts';
import { readLeading } from '../numbers.ts';
import { field, numberInput } from './fields.ts';
import { markTarget } from './multiplier-stop.ts';

export interface PayoutStop {
  readonly row: HTMLElement;
  readonly setting: Setting;
  /** Checks the rule for the multiplier of a bet. */
  judge(multiplier: number): LocalRule;
  /** Sets the highest possible payout, and marks a target above it. */
  offer(most: number): void;
}

/** Ends a run at this multiplier and all above. */
export function createPayoutStop(id: string): PayoutStop {
  const input = numberInput({ id, min: 0, isOptional: true });
  const target = () => readLeading(typedText(input));
  let most = Number.POSITIVE_INFINITY;
  const mark = () => {
    const isOn = target() > 0;
    input.toggleAttribute('data-stops', isOn);
    markTarget(input, isOn, (wanted) => reaches(most, wanted));
  };
  input.addEventListener('change', mark);
  return {
    row: field(
      'Stop on multiplier',
      input,
      element('div', { class: 'dice-advanced-hint' }, 'this one or higher, 0: off'),
    ),
    setting: numberSetting(input),
    judge: (multiplier) => ({ enabled: target() > 0, matched: reaches(multiplier, target()) }),
    offer(next) {
      most = next;
      mark();
    },
  };
}
