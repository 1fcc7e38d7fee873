import type { Level } from '../../../common/choices.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { createMultiplierChips, type MultiplierStop } from '../kit/controls/multiplier-stop.ts';
import type { Picks } from '../kit/controls/picks.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { createTotal } from '../kit/total.ts';
import { COLORS, COLUMNS, formatShort, MOST_PICKS, metalOf, TILES, tilePayouts } from './model.ts';

export interface BarsStage {
  readonly elements: readonly HTMLElement[];
  readonly clicked: Signal<number>;
  /** Shows the picks of the next bet. */
  reset(level: Level, picks: Picks): void;
  /** Turns all tiles over to show the result. */
  open(level: Level, tiles: Picks, multipliers: readonly number[], total: number): void;
}

/** Shows thirty metal bars. A result turns them over and shows their metals. */
export function createBarsStage(stop: MultiplierStop, summary: HTMLElement): BarsStage {
  const clicked = new Emitter<number>();
  const bars = Array.from({ length: TILES }, (_, index) => {
    const text = element('span', { class: 'bars-cell-value number' });
    const tile = element(
      'button',
      { type: 'button', id: `barsTile${index}`, class: 'bars-cell', 'data-index': index },
      text,
    );
    return { tile, text };
  });
  const total = createTotal();
  const board = createButtonBoard({
    id: 'barsBoard',
    class: 'bars-board',
    label: 'Bars tiles, choose one to five',
    columns: COLUMNS,
    cells: bars.map(({ tile }) => tile),
    press: (index) => clicked.emit(index),
  });
  const chips = createMultiplierChips(stop, {
    label: 'What a tile can show',
    chipClass: 'bars-multiplier',
    format: formatShort,
  });
  const pace = createPace();
  let offered = '';

  const show = (level: Level, picks: Picks) => {
    board.style.setProperty('--bars-color', COLORS[level]);
    summary.textContent = `${capitalize(level)} · ${picks.length}/${MOST_PICKS}`;
    for (const [index, { tile }] of bars.entries()) {
      tile.classList.toggle('selected', picks.includes(index));
      tile.setAttribute('aria-pressed', String(picks.includes(index)));
    }
    const payouts = tilePayouts(level, picks.length);
    if (payouts.join() === offered) return;
    offered = payouts.join();
    const [most] = tilePayouts(level, 1).slice(-1);
    chips.show(
      [...new Set(payouts)].map((multiplier) => ({ multiplier, color: COLORS[level] })),
      most,
    );
  };

  return {
    elements: [total.element, board, chips.element],
    clicked,
    reset(level, picks) {
      show(level, picks);
      total.reset();
      board.classList.remove('has-result');
      for (const [index, { tile, text }] of bars.entries()) {
        text.textContent = String(index + 1);
        delete tile.dataset.metal;
        tile.setAttribute('aria-label', nameTile(index, picks));
      }
    },
    open(level, picks, multipliers, paid) {
      const duration = pace();
      show(level, picks);
      board.classList.add('has-result');
      for (const [index, { tile, text }] of bars.entries()) {
        const multiplier = multipliers[index]!;
        text.textContent = formatShort(multiplier);
        tile.dataset.metal = metalOf(level, picks.length, multiplier);
        tile.setAttribute('aria-label', nameTile(index, picks, text.textContent));
      }
      for (const [turn, index] of picks.entries()) {
        const offset = [0, 0.12 * turn, 0.5 + 0.12 * turn];
        arrive(bars[index]!.tile, { rotate: ['x 180deg', 'x 180deg', 'x 0deg'], offset }, duration);
      }
      total.show(paid, duration);
    },
  };
}

/** For example "Tile 7", or "Tile 7, 0.60x, selected" after a bet. */
function nameTile(index: number, picks: Picks, ...worth: readonly string[]): string {
  return [`Tile ${index + 1}`, ...worth, ...(picks.includes(index) ? ['selected'] : [])].join(', ');
}
