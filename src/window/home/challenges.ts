import { windowSettings } from '../casino/window-settings.ts';
import type { SectionOptions } from '../challenges/section.ts';
import { element } from '../dom.ts';

/** The place of the challenges. Their program is loaded, and their feed asked, when the player first goes there. */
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
      const { challenges } = await windowSettings();
      if (!challenges) return;
      const { openChallenges } = await import('../challenges/section.ts');
      if (!isClosed) end = openChallenges(section, { ...options, settings: challenges }).close;
    },
    close() {
      isClosed = true;
      end();
    },
  };
}
