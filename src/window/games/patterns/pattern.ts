import type { Json } from '../../../common/json.ts';
import { plural } from '../../../common/plural.ts';
import { element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import { field } from '../kit/controls/fields.ts';
import { createRoundSelect } from '../kit/controls/round-select.ts';
import { numberSetting, type Setting } from '../kit/driver.ts';
import { formatGrouped } from '../kit/multipliers.ts';

const CELLS = 20;

/** Returns the multiplier of a bet whose guesses are all right. */
export function roundsMultiplier(rounds: number): number {
  return 1.96 * 2 ** Math.max(0, rounds - 1);
}

/** Returns the multiplier of a bet. For a lost bet, returns what its right guesses alone would have paid. */
export function worthOf(paid: number, rounds: number): number {
  return paid > 0 ? paid : rounds > 0 ? roundsMultiplier(rounds) : 0;
}

export const PAYS = Array.from({ length: CELLS }, (_, i) => roundsMultiplier(i + 1));

export interface PatternOptions<Guess extends string> {
  /** Ids and classes begin with this name. */
  readonly name: string;
  readonly title: string;
  readonly columns: number;
  /** In the order in which clicks change a cell. All cells begin with the first guess. */
  readonly guesses: readonly Guess[];
  /** The data attribute of a cell that contains its guess. */
  readonly attribute: `data-${string}`;
  readonly draw: (guess: Guess) => readonly Node[];
}

export interface Pattern<Guess extends string> {
  /** The right side of the stage, with the guesses of the next bet. */
  readonly element: HTMLElement;
  readonly roundsRow: HTMLElement;
  readonly resetButton: HTMLElement;
  readonly settings: Readonly<Record<'rounds' | 'pattern', Setting>>;
  /** Returns the guesses of the next bet, one for each round. */
  read(): readonly Guess[];
}

/** Shows a board of twenty guesses. A bet uses the first ones, as many as the player has chosen rounds. */
export function createPattern<Guess extends string>(options: PatternOptions<Guess>): Pattern<Guess> {
  const { name, title, columns, guesses, attribute, draw } = options;
  const pattern = Array.from({ length: CELLS }, () => guesses[0]!);
  const summary = element('span', { id: `${name}PatternSummary`, class: `${name}-subtitle muted` });
  const rounds = createRoundSelect({
    id: `${name}Rounds`,
    class: `${name}-select`,
    caption: (count) => `${count} ${plural(count, 'Round')}`,
  });
  const reset = element('button', { type: 'button', class: 'button pattern-reset' }, 'Reset Pattern');
  const cells = pattern.map((_, i) => {
    const shape = element('span', { class: `${name}-shape` });
    const index = element('span', { class: `${name}-index` }, String(i + 1));
    const look = { type: 'button', class: `pattern-cell ${name}-cell`, 'data-index': i + 1 };
    return { cell: element('button', look, index, shape), shape };
  });

  const set = (i: number, guess: Guess) => {
    const { cell, shape } = cells[i]!;
    pattern[i] = guess;
    cell.setAttribute(attribute, guess);
    cell.setAttribute('aria-label', `Round ${i + 1}: ${guess}`);
    shape.replaceChildren(...draw(guess));
  };
  const showRounds = () => {
    for (const [i, { cell }] of cells.entries()) cell.hidden = i >= rounds.count;
    // The Tab key enters the board at one cell, which may be hidden now.
    const entry = cells.findIndex(({ cell }) => cell.tabIndex === 0);
    if (entry >= rounds.count) {
      cells[entry]!.cell.tabIndex = -1;
      cells[0]!.cell.tabIndex = 0;
    }
    const unit = plural(rounds.count, 'round');
    summary.textContent = `${rounds.count} ${unit} active • ${formatGrouped(roundsMultiplier(rounds.count))}`;
  };
  const read = () => pattern.slice(0, rounds.count);

  reset.addEventListener('click', () => {
    for (const i of pattern.keys()) set(i, guesses[0]!);
  });
  rounds.select.addEventListener('change', showRounds);
  rounds.offer(PAYS);
  for (const i of pattern.keys()) set(i, guesses[0]!);
  showRounds();

  const board = createButtonBoard({
    class: `pattern-board ${name}-board`,
    label: 'Pattern',
    columns,
    cells: cells.map(({ cell }) => cell),
    press: (i) => set(i, guesses[(guesses.indexOf(pattern[i]!) + 1) % guesses.length]!),
  });
  return {
    element: element(
      'div',
      { class: 'pattern-plan' },
      element('div', { class: `${name}-header-row` }, element('strong', {}, title), summary),
      board,
    ),
    roundsRow: field('Rounds', rounds.select),
    resetButton: reset,
    settings: {
      rounds: numberSetting(rounds.select),
      pattern: {
        read,
        write(value) {
          if (!isPattern(value, guesses)) return;
          rounds.show(value.length);
          for (const [i, guess] of value.entries()) set(i, guess);
          showRounds();
        },
      },
    },
    read,
  };
}

function isPattern<Guess extends string>(value: Json, guesses: readonly Guess[]): value is readonly Guess[] {
  return (
    Array.isArray(value) &&
    value.length >= 1 &&
    value.length <= CELLS &&
    value.every((guess) => guesses.includes(guess as Guess))
  );
}
