import { Emitter, type Signal } from '../../../common/signal.ts';
import { actionButton, element } from '../../dom.ts';
import { type BaccaratSlipEntry, choices } from './baccarat-model.ts';
import { layChips } from './chip.ts';
import { usdText } from './usd.ts';

export interface BaccaratBoard {
  readonly element: HTMLElement;
  readonly picked: Signal<readonly [value: string]>;
  show(entries: readonly BaccaratSlipEntry[]): void;
  /** Marks the places that have won. */
  mark(winners: readonly string[]): void;
  lock(isLocked: boolean): void;
}

/** Creates the three places for chips, with the odds of each. */
export function createBaccaratBoard(): BaccaratBoard {
  const picked = new Emitter<readonly [value: string]>();
  const places = choices.map(({ value, label, odds }) => {
    const placed = element('span', { class: 'baccarat-bet-usd number' });
    const button = actionButton(
      () => picked.emit([value]),
      { class: 'baccarat-bet', 'data-value': value },
      element('span', { class: 'baccarat-bet-label' }, label),
      element('span', { class: 'baccarat-bet-odds number' }, odds),
      placed,
    );
    return { button, value, label, placed };
  });
  return {
    element: element(
      'div',
      { id: 'baccaratBoard', role: 'group', 'aria-label': 'Baccarat betting table' },
      ...places.map(({ button }) => button),
    ),
    picked,
    show(entries) {
      for (const { button, value, label, placed } of places) {
        const usd = entries.find((entry) => entry.value === value)?.usd ?? 0;
        layChips(button, label, usd, '$');
        placed.textContent = usdText(usd);
      }
    },
    mark(winners) {
      for (const { button, value } of places) button.classList.toggle('winning', winners.includes(value));
    },
    lock(isLocked) {
      for (const { button } of places) button.disabled = isLocked;
    },
  };
}
