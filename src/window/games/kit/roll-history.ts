import { outcomeOf, type Side } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { formatTimes } from './multipliers.ts';

const MAX_ROLL_PILLS = 60;

/** A result in a few letters. */
export interface Pill {
  readonly text: string;
  /** A win is filled, a loss outlined. */
  readonly side: Side;
  /** What the game paints such a result in. */
  readonly color?: string;
  readonly title?: string;
  readonly data?: Readonly<Record<`data-${string}`, string>>;
}

export interface RollHistory {
  readonly element: HTMLElement;
  add(pill: Pill): void;
}

/** What the bet paid. */
export const multiplierPill = (multiplier: number): Pill => ({
  text: formatTimes(multiplier),
  side: outcomeOf(1, multiplier),
});

/** The last results as coloured pills, the newest at the right. Those that don't fit wrap out of sight. */
export function createRollHistory(id: string): RollHistory {
  const strip = element('div', { id, class: 'roll-history', role: 'group', 'aria-label': 'Last results' });
  return {
    element: strip,
    add({ text, side, color, title, data }) {
      const pill = element('span', { class: `roll-pill ${side}`, title, ...data }, text);
      if (color) pill.style.setProperty('--pill', color);
      strip.prepend(pill);
      if (strip.childElementCount > MAX_ROLL_PILLS) strip.lastElementChild!.remove();
    },
  };
}
