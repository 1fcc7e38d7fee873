import { element } from '../../../dom.ts';
import { walkWithArrows } from './arrow-keys.ts';
import type { DifficultyRounds } from './difficulty-rounds.ts';

export interface RoundButtons {
  readonly element: HTMLElement;
  /** Shows the target, and how a bet went: the last round that was reached, and the one that ends the way. */
  mark(bet?: { readonly reached: number; readonly end: number }): void;
}

export interface RoundButtonsOptions {
  readonly id?: string;
  readonly class: string;
  readonly buttonClass: string;
  readonly title: (round: number) => string;
  readonly content: (worth: number, round: number) => readonly (Node | string)[];
  /** The player has picked another target here. */
  readonly picked: () => void;
}

/** The rounds of a way on the stage. A click makes one the target. */
export function createRoundButtons(way: DifficultyRounds, options: RoundButtonsOptions): RoundButtons {
  const { id, buttonClass, title, content, picked } = options;
  const root = element('div', { id, class: options.class, role: 'group', 'aria-label': 'Round Target' });
  let shown: readonly number[] = [];
  let buttons: readonly HTMLButtonElement[] = [];

  const build = () => {
    shown = way.pays();
    buttons = shown.map((worth, i) => {
      const look = { type: 'button', class: buttonClass, title: title(i + 1) };
      const button = element('button', look, ...content(worth, i + 1));
      button.addEventListener('click', () => {
        way.show(i + 1);
        picked();
      });
      return button;
    });
    walkWithArrows(buttons, buttons.length);
    root.replaceChildren(...buttons);
  };

  return {
    element: root,
    mark({ reached, end } = { reached: 0, end: 0 }) {
      if (shown !== way.pays()) build();
      for (const [i, button] of buttons.entries()) {
        const round = i + 1;
        button.classList.toggle('target', round === way.rounds);
        button.classList.toggle('safe', round <= reached);
        button.classList.toggle('dead', round === end);
        button.classList.toggle('after', end > 0 && round > end);
        button.setAttribute('aria-pressed', String(round === way.rounds));
      }
    },
  };
}
