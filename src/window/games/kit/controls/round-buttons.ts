import { element } from '../../../dom.ts';
import { walkWithArrows } from './arrow-keys.ts';
import type { DifficultyRounds } from './difficulty-rounds.ts';

export interface RoundButtons {
  readonly element: HTMLElement;
  /** Shows the target and the last bet. `reached`: the last round won. `end`: the round that can't be won. */
  mark(bet?: { readonly reached: number; readonly end: number }): void;
}

export interface RoundButtonsOptions {
  readonly id?: string;
  readonly class: string;
  readonly buttonClass: string;
  readonly title: (round: number) => string;
  readonly content: (worth: number, round: number) => readonly (Node | string)[];
  /** Called when the player has clicked a round. */
  readonly picked: () => void;
}

/** Shows the rounds as buttons on the stage. A click sets the target. */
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
