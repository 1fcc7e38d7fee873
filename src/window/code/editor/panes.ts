import { element } from '../../dom.ts';

type PaneName = 'script' | 'console';

export interface Panes {
  readonly elements: readonly HTMLElement[];
  active(): PaneName;
  select(name: PaneName): void;
}

/** The script and the console. Only one of them is visible. */
export function createPanes(
  id: string,
  script: HTMLElement,
  output: HTMLElement,
  onSelect: (name: PaneName) => void,
): Panes {
  const parts = [
    { name: 'script', caption: 'Script', content: script },
    { name: 'console', caption: 'Console', content: output },
  ] as const;
  const panes = parts.map(({ name, caption, content }) => {
    const tab = element(
      'button',
      {
        type: 'button',
        role: 'tab',
        id: `${id}-${name}-tab`,
        class: 'vorn-code-button vorn-code-tab',
        'aria-controls': `${id}-${name}`,
      },
      caption,
    );
    const view = element(
      'div',
      { id: `${id}-${name}`, role: 'tabpanel', class: `vorn-code-pane`, 'aria-labelledby': tab.id },
      content,
    );
    view.classList.toggle('vorn-code-console-pane', name === 'console');
    tab.addEventListener('click', () => select(name));
    return { name, tab, view };
  });
  let active: PaneName = 'script';

  function select(name: PaneName): void {
    active = name;
    for (const { name: own, tab, view } of panes) {
      tab.setAttribute('aria-selected', String(own === name));
      tab.tabIndex = own === name ? 0 : -1;
      view.hidden = own !== name;
    }
    onSelect(name);
  }

  const tabs = element(
    'div',
    { class: 'segmented vorn-code-tabs', role: 'tablist', 'aria-label': 'Code view' },
    ...panes.map(({ tab }) => tab),
  );
  tabs.addEventListener('keydown', (event) => {
    const other: PaneName = active === 'script' ? 'console' : 'script';
    const chosen = { ArrowLeft: other, ArrowRight: other, Home: 'script', End: 'console' }[event.key];
    if (!chosen) return;
    event.preventDefault();
    select(chosen as PaneName);
    panes.find(({ name }) => name === active)?.tab.focus();
  });
  select('script');
  return {
    elements: [tabs, element('div', { class: 'vorn-code-views' }, ...panes.map(({ view }) => view))],
    active: () => active,
    select,
  };
}
