import { element } from '../../../dom.ts';
import { formatGrouped } from '../multipliers.ts';
import { selectInput } from './fields.ts';

export interface RoundSelect {
  readonly select: HTMLSelectElement;
  /** At least 1. */
  readonly count: number;
  /** Offers a round for each multiplier. Keeps the player's choice if possible, or takes the last round. */
  offer(multipliers: readonly number[]): void;
  /** Shows a choice that was made elsewhere, for example on the board. */
  show(count: number): void;
}

export interface RoundSelectOptions {
  readonly id?: string;
  readonly class?: string;
  /** The text before the multiplier, for example "Round 8". Default: "8". */
  readonly caption?: (count: number) => string;
  /** How the multiplier is written. Default: with two decimals and commas. */
  readonly format?: (multiplier: number) => string;
}

/** A select for the number of rounds. Each option shows the payout too: "8 - 5,649,504.98x". */
export function createRoundSelect({
  id,
  caption = String,
  format = formatGrouped,
  ...more
}: RoundSelectOptions = {}): RoundSelect {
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
        element('option', { value: i + 1 }, `${caption(i + 1)} - ${format(multiplier)}`),
      );
      select.replaceChildren(...options);
      select.value = String(chosen);
    },
    show(wanted) {
      select.value = String(wanted);
    },
  };
}
