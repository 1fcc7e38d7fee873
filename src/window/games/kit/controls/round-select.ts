import { element } from '../../../dom.ts';
import { formatTimes } from '../multipliers.ts';
import { selectInput } from './fields.ts';

export interface RoundSelect {
  readonly select: HTMLSelectElement;
  /** From 1 on. */
  readonly count: number;
  /** Offers a round for each multiplier. The choice stays, or becomes the last round. */
  offer(multipliers: readonly number[]): void;
  /** Shows a choice that was made elsewhere, as on the board. */
  show(count: number): void;
}

export interface RoundSelectOptions {
  readonly id?: string;
  readonly class?: string;
  /** What stands before the multiplier; "8" unless the game says more, as "Round 8". */
  readonly caption?: (count: number) => string;
}

/** How many rounds or rows a bet plays, each with what it pays: "8 - 5,649,504.98x". */
export function createRoundSelect({ id, caption = String, ...more }: RoundSelectOptions = {}): RoundSelect {
  const select = selectInput(id, []);
  if (more.class) select.classList.add(more.class);
  const count = () => Number(select.value) || 1;
  return {
    select,
    get count() {
      return count();
    },
    offer(multipliers) {
      const chosen = Math.min(count(), multipliers.length);
      const options = multipliers.map((multiplier, i) =>
        element('option', { value: i + 1 }, `${caption(i + 1)} - ${formatTimes(multiplier)}`),
      );
      select.replaceChildren(...options);
      select.value = String(chosen);
    },
    show(wanted) {
      select.value = String(wanted);
    },
  };
}
