import { windowSettings } from '../casino/window-settings.ts';
import type { SectionOptions } from '../challenges/section.ts';
import { element } from '../dom.ts';
import { loadPart } from '../load-part.ts';

/** The section is empty at first. Its code is loaded when the player opens it for the first time. */
export function createChallengesSection(options: Omit<SectionOptions, 'settings'>): {
  readonly element: HTMLElement;
  open(): Promise<void>;
  close(): void;
} {
  const section = element('section', {
    id: 'challengesSection',
    class: 'originals-home-challenges',
    hidden: true,
  });
  let isOpen = false;
  let isClosed = false;
  let end = () => {};
  return {
    element: section,
    async open() {
      if (isOpen) return;
      isOpen = true;
      section.replaceChildren();
      try {
        const { challenges } = await windowSettings();
        if (!challenges) return;
        const { openChallenges } = await loadPart(() => import('../challenges/section.ts'));
        if (!isClosed) end = openChallenges(section, { ...options, settings: challenges }).close;
      } catch (error) {
        console.error(error);
        isOpen = false;
        const text = 'Challenges unavailable. Press Challenges to try again.';
        section.append(element('p', { class: 'notice error', role: 'alert' }, text));
      }
    },
    close() {
      isClosed = true;
      end();
    },
  };
}
