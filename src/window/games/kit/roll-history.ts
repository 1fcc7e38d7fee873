import { element } from '../../dom.ts';

const MAX_ROLL_PILLS = 200;

export interface RollHistory {
  readonly element: HTMLElement;
  add(text: string, won: boolean): void;
}

/** The last results as coloured pills, the newest at the right. Those that don't fit wrap out of sight. */
export function createRollHistory(): RollHistory {
  const strip = element('div', { class: 'roll-history', 'aria-label': 'Last results' });
  return {
    element: strip,
    add(text, won) {
      strip.prepend(element('span', { class: `roll-pill ${won ? 'win' : 'lose'}` }, text));
      if (strip.childElementCount > MAX_ROLL_PILLS) strip.lastElementChild!.remove();
    },
  };
}
