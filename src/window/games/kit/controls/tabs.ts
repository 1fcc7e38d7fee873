import { element } from '../../../dom.ts';

export interface Tabs {
  readonly bar: HTMLElement;
  readonly panels: readonly HTMLElement[];
  isActive(name: string): boolean;
  /** True: the player can't choose another tab. */
  lock(isLocked: boolean): void;
}

/** `tabs`: the captions by name. */
export function createTabs(tabs: Readonly<Record<string, string>>, onChange: (name: string) => void): Tabs {
  const names = Object.keys(tabs);
  const panels = names.map(() => element('div', { class: 'originals-tab-panel', role: 'tabpanel' }));
  const buttons = Object.entries(tabs).map(([name, caption]) =>
    element('button', { class: 'originals-tab', type: 'button', role: 'tab', 'data-tab': name }, caption),
  );
  let active = 0;
  const show = (chosen: number) => {
    active = chosen;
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
      onChange(names[i]!);
    });
  }
  show(0);
  return {
    // Turbo is added to the bar, but it is not a tab. So the tabs have a list of their own.
    bar: element('div', { class: 'originals-tabs' }, element('div', { role: 'tablist' }, ...buttons)),
    panels,
    lock(isLocked) {
      for (const [i, button] of buttons.entries()) button.disabled = isLocked && i !== active;
    },
    isActive: (name) => names[active] === name,
  };
}
