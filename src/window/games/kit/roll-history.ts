import { outcomeOf, type Side } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { formatTimes } from './multipliers.ts';

const MAX_ROLL_PILLS = 60;

/** A result in the list above the game. */
export interface Pill {
  readonly text: string;
  /** Wins are filled, losses are outlined. */
  readonly side: Side;
  /** The game's own colour for this result. */
  readonly color?: string;
  readonly title?: string;
  readonly data?: Readonly<Record<`data-${string}`, string>>;
}

export interface RollHistory {
  readonly element: HTMLElement;
  add(pill: Pill): void;
}

export const multiplierPill = (multiplier: number): Pill => ({
  text: formatTimes(multiplier),
  side: outcomeOf(1, multiplier),
});

/** The latest results as coloured pills, the newest at the right. Those that don't fit are hidden. */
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
