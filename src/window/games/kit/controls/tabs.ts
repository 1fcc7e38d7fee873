import { element } from '../../../dom.ts';

export interface Tabs {
  readonly bar: HTMLElement;
  readonly panels: readonly HTMLElement[];
  isActive(title: string): boolean;
  /** No other tab can be chosen meanwhile. */
  lock(isLocked: boolean): void;
}

/** The frame and other parts of the page tell the tabs by their classes and texts. */
export function createTabs(titles: readonly string[], onChange: (title: string) => void): Tabs {
  const panels = titles.map(() => element('div', { class: 'originals-tab-panel', role: 'tabpanel' }));
  const buttons = titles.map((title) =>
    element('button', { class: 'originals-tab', type: 'button', role: 'tab' }, title),
  );
  const show = (active: number) => {
    for (const [i, button] of buttons.entries()) {
      const isActive = i === active;
      button.classList.toggle('active', isActive);
      button.setAttribute('aria-selected', String(isActive));
      panels[i]!.classList.toggle('active', isActive);
      panels[i]!.hidden = !isActive;
    }
  };
  for (const [i, button] of buttons.entries()) {
    button.addEventListener('click', () => {
      show(i);
      onChange(titles[i]!);
    });
  }
  show(0);
  return {
    bar: element('div', { class: 'originals-tabs', role: 'tablist' }, ...buttons),
    panels,
    lock(isLocked) {
      for (const button of buttons) button.disabled = isLocked && !button.classList.contains('active');
    },
    isActive: (title) => buttons[titles.indexOf(title)]?.classList.contains('active') ?? false,
  };
}
