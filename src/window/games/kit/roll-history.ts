import { element } from '../../dom.ts';
import { formatTimes } from './multipliers.ts';

const MAX_ROLL_PILLS = 60;

export interface RollHistory {
  readonly element: HTMLElement;
  /** `won` is null when the stake came back. Gives the pill, for a game that has more to say on it. */
  add(text: string, won: boolean | null): HTMLElement;
  /** The same for a result that is what the bet paid. */
  addMultiplier(multiplier: number): HTMLElement;
}

/** The last results as coloured pills, the newest at the right. Those that don't fit wrap out of sight. */
export function createRollHistory(): RollHistory {
  const strip = element('div', { class: 'roll-history', 'aria-label': 'Last results' });
  const add: RollHistory['add'] = (text, won) => {
    const look = won === null ? 'tie' : won ? 'win' : 'lose';
    const pill = element('span', { class: `roll-pill ${look}` }, text);
    strip.prepend(pill);
    if (strip.childElementCount > MAX_ROLL_PILLS) strip.lastElementChild!.remove();
    return pill;
  };
  return {
    element: strip,
    add,
    addMultiplier: (multiplier) => add(formatTimes(multiplier), multiplier === 1 ? null : multiplier > 1),
  };
}
