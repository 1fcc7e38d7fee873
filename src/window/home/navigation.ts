import { drawing, element } from '../dom.ts';

const ICONS = {
  games: 'M4 8.5 12 4l8 4.5v7L12 20l-8-4.5zM4 8.5l8 4.5 8-4.5M12 13v7',
  challenges:
    'M7 4h10v5a5 5 0 0 1-10 0zM7 6H4v1.5A3.5 3.5 0 0 0 7.5 11M17 6h3v1.5a3.5 3.5 0 0 1-3.5 3.5M12 14v4M8.5 20h7',
  settings: 'M4 7h9M17 7h3M4 17h3M11 17h9M15 4.8v4.4M9 14.8v4.4',
  account: 'M15 4h4v16h-4M4 12h10M10.5 8.5 14 12l-3.5 3.5',
};

export type HomeSection = 'games' | 'challenges';

export interface NavigationActions {
  readonly show: (section: HomeSection) => void;
  readonly openSettings: () => void;
  readonly switchAccount: () => void;
}

/** The button for the challenges is disabled until `offerChallenges` is called. */
export function createNavigation({ show, openSettings, switchAccount }: NavigationActions): {
  readonly element: HTMLElement;
  offerChallenges(): void;
} {
  const sections = {
    games: navigationButton('games', 'Vizirivar'),
    challenges: navigationButton('challenges', 'Challenges'),
  };
  const open = (wanted: HomeSection) => {
    for (const [name, button] of Object.entries(sections)) {
      button.classList.toggle('active', name === wanted);
      if (name === wanted) button.setAttribute('aria-current', 'page');
      else button.removeAttribute('aria-current');
    }
    show(wanted);
  };
  for (const name of ['games', 'challenges'] as const) {
    sections[name].setAttribute('aria-controls', `${name}Section`);
    sections[name].addEventListener('click', () => open(name));
  }
  open('games');
  sections.games.addEventListener('click', () =>
    document.querySelector('.game-card')?.scrollIntoView({ block: 'center' }),
  );
  sections.challenges.disabled = true;
  sections.challenges.title = 'Coming soon';

  const settings = navigationButton('settings', 'Settings');
  settings.addEventListener('click', openSettings);
  const account = navigationButton('account', 'Switch account');
  account.classList.add('switch-account');
  account.addEventListener('click', switchAccount);
  return {
    element: element(
      'nav',
      { class: 'originals-home-nav', 'aria-label': 'Main navigation' },
      sections.games,
      sections.challenges,
      settings,
      account,
    ),
    offerChallenges() {
      sections.challenges.disabled = false;
      sections.challenges.title = '';
    },
  };
}

function navigationButton(icon: keyof typeof ICONS, label: string): HTMLButtonElement {
  const pen = {
    stroke: 'currentColor',
    'stroke-width': 1.7,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    fill: 'none',
  };
  return element(
    'button',
    // Narrow windows show only the icon.
    { type: 'button', class: 'originals-home-nav-button', 'aria-label': label },
    drawing(
      'svg',
      { viewBox: '0 0 24 24', 'aria-hidden': 'true' },
      drawing('path', { d: ICONS[icon], ...pen }),
    ),
    element('span', {}, label),
  );
}
