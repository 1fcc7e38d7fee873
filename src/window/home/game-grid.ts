import { HOME_CARDS } from '../../common/games.ts';
import type { GameCard } from '../../common/session.ts';
import { actionButton, element, ignoreHeldEnter } from '../dom.ts';

export function createGamesSection(openGame: (card: GameCard) => void): HTMLElement {
  const search = element('input', {
    class: 'input game-search',
    type: 'search',
    placeholder: 'Search games',
    'aria-label': 'Search games',
    autocomplete: 'off',
  });
  const grid = element('div', { class: 'games-grid' });
  const none = element(
    'div',
    { class: 'no-games', role: 'status', hidden: true },
    element('p', {}, 'No game is called ', element('b')),
    element('button', { class: 'button', type: 'button' }, 'Show all games'),
  );
  renderGames({ grid, search, none }, openGame);
  const section = element(
    'section',
    { id: 'gamesSection', class: 'originals-home-games' },
    element('div', { class: 'section-head' }, element('h2', {}, 'Vizirivar'), search),
    grid,
    none,
  );
  section.addEventListener('keydown', ignoreHeldEnter, true);
  return section;
}

function renderGames(
  { grid, search, none }: { grid: HTMLElement; search: HTMLInputElement; none: HTMLElement },
  openGame: (card: GameCard) => void,
): void {
  const cards = HOME_CARDS.map((game) => {
    // The style sheet shows the name below the picture. Screen readers read only the `alt` text.
    return actionButton(
      // A double click opens only one window.
      ({ detail }) => detail < 2 && openGame(game),
      { class: 'game-card', 'data-game': game.id, 'data-name': game.name },
      element(
        'span',
        { class: 'game-image' },
        element('img', { src: `/images/originals-svg/${game.id}.svg`, alt: game.name, draggable: 'false' }),
      ),
    );
  });
  grid.replaceChildren(...cards);

  const shown = () => cards.filter((card) => !card.hidden);
  const filter = () => {
    const wanted = search.value.trim().toLowerCase();
    for (const card of cards) card.hidden = !card.dataset.name?.toLowerCase().includes(wanted);
    none.hidden = cards.some((card) => !card.hidden);
    none.querySelector('b')!.textContent = search.value.trim();
  };
  search.addEventListener('input', filter);
  search.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && search.value.trim()) shown()[0]?.click();
    if (event.key === 'ArrowDown') shown()[0]?.focus();
    if (event.key === 'Escape') search.value = '';
    if (event.key === 'Escape') filter();
  });
  none.querySelector('button')!.addEventListener('click', () => {
    search.value = '';
    filter();
    search.focus();
  });
  grid.addEventListener('keydown', (event) => {
    const next = neighbour(shown(), event.key);
    if (!next) return;
    event.preventDefault();
    next.focus();
  });
}

/** Returns the card to which an arrow key moves the focus. */
function neighbour(cards: readonly HTMLElement[], key: string): HTMLElement | undefined {
  const at = cards.indexOf(document.activeElement as HTMLElement);
  const columns = cards.filter((card) => card.offsetTop === cards[0]?.offsetTop).length;
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columns,
    ArrowDown: columns,
  };
  const step = steps[key];
  return at < 0 || step === undefined ? undefined : cards[at + step];
}
