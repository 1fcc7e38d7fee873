import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { field, selectInput } from '../kit/controls/fields.ts';
import { type Picks, randomPicks } from '../kit/controls/picks.ts';
import { createRoundSelect } from '../kit/controls/round-select.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { range } from '../kit/numbers.ts';
import { FIELDS, mostPicks, payouts, toggleField } from './model.ts';

export interface MinesControls {
  readonly rows: readonly HTMLElement[];
  readonly mines: HTMLSelectElement;
  /** The fields or the number of mines have changed. */
  readonly changed: Signal<void>;
  minesCount(): number;
  /** The fields of the next bet, in the order in which they were picked. */
  fields(): Picks;
  select(fields: Picks): void;
  toggle(field: number): void;
}

const DEFAULT_MINES = 3;

export function createMinesControls(random: () => number): MinesControls {
  const changed = new Emitter<void>();
  let fields = randomPicks(1, FIELDS, random);

  // Other scripts on the page find the two select boxes by this class and their order.
  const mines = selectInput(undefined, range(1, FIELDS - 1));
  const picks = createRoundSelect({ class: 'mines-select', format: formatTimes });
  mines.classList.add('mines-select');
  mines.value = String(DEFAULT_MINES);
  const again = element('button', { type: 'button', class: 'button mines-random' }, 'Random');

  const minesCount = () => Number(mines.value);
  const select = (next: Picks) => {
    if (next.length === 0) return;
    fields = next.slice(0, mostPicks(minesCount()));
    picks.show(fields.length);
    changed.emit();
  };
  const offerPicks = () => {
    picks.offer(payouts(minesCount()));
    select(fields);
  };

  mines.addEventListener('change', offerPicks);
  picks.select.addEventListener('change', () => {
    if (picks.count !== fields.length) select(randomPicks(picks.count, FIELDS, random));
  });
  again.addEventListener('click', () => select(randomPicks(fields.length, FIELDS, random)));
  offerPicks();

  return {
    rows: [field('Mines', mines), field('Fields to Open', picks.select), again],
    mines,
    changed,
    minesCount,
    fields: () => fields,
    select,
    toggle: (clicked) => select(toggleField(fields, clicked, mostPicks(minesCount()))),
  };
}
