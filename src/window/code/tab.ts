import { catchStart } from '../start-button.ts';

export interface CodeTabOptions {
  readonly content: HTMLElement;
  /** Returns why the player can't leave the tab now. Null: he can. */
  readonly mayLeave: () => string | null;
  readonly left: () => void;
  /** Whether a script holds the game. If so, the game's own Start can't be used. */
  readonly isHeld: () => boolean;
  readonly say: (message: string) => void;
  readonly ended: AbortSignal;
}

/** Returns the panel of the game's Code tab, and watches when the player opens or leaves the tab. */
export function openCodeTab({
  content,
  mayLeave,
  left,
  isHeld,
  say,
  ended,
}: CodeTabOptions): HTMLElement | null {
  const tabs = [...content.querySelectorAll<HTMLElement>('.originals-tab')];
  const own = tabs.findIndex((tab) => tab.dataset.tab === 'code');
  const panel = content.querySelectorAll<HTMLElement>('.originals-tab-panel')[own];
  if (!panel) return null;
  panel.replaceChildren();

  let isOpen = false;
  for (const [i, tab] of tabs.entries()) {
    const choose = (event: Event) => {
      const isLeaving = isOpen && i !== own;
      const refused = isLeaving ? mayLeave() : null;
      if (refused) {
        event.stopImmediatePropagation();
        return say(refused);
      }
      isOpen = i === own;
      content.classList.toggle('vorn-code-mode', isOpen);
      if (isLeaving) left();
    };
    tab.addEventListener('click', choose, { capture: true, signal: ended });
  }
  catchStart(
    content,
    (button) => {
      if (!isHeld() || button.closest('.vorn-code-shell')) return false;
      say('Use Start in the Code editor.');
      return true;
    },
    ended,
  );
  return panel;
}
