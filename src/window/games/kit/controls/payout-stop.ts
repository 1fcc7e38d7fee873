import { element } from '../../../dom.ts';
import { typedText } from '../../../typing.ts';
import type { LocalRule } from '../bet.ts';
import { numberSetting, type Setting } from '../driver.ts';
import { reaches } from '../multipliers.ts';
import { readLeading } from '../numbers.ts';
import { field, numberInput } from './fields.ts';

export interface PayoutStop {
  readonly row: HTMLElement;
  readonly setting: Setting;
  /** Whether what a bet has paid ends the run. */
  judge(multiplier: number): LocalRule;
}

/** The stop on what a bet pays: this multiplier, or more. */
export function createPayoutStop(id: string): PayoutStop {
  const input = numberInput({ id, min: 0, isOptional: true });
  return {
    row: field(
      'Stop on multiplier',
      input,
      element('div', { class: 'dice-advanced-hint' }, 'this one or higher, 0: off'),
    ),
    setting: numberSetting(input),
    judge(multiplier) {
      const target = readLeading(typedText(input));
      return { enabled: target > 0, matched: reaches(multiplier, target) };
    },
  };
}
