/*
 * Draws the card of one challenge game: picture, title, badge, winners, rules and minimum bet.
 * `drawGameCard` puts the parts together and leaves out the audience and the review line when they
 * are empty. Values that aren't known yet become a dash, a question mark or a short text, so a
 * game that is still to be announced can be drawn too.
 */
import type { ChallengeGame } from '../../common/challenges/challenge.ts';
import { getGame } from '../../common/games.ts';
import { element } from '../dom.ts';
import { describeReasons, inDollars } from './texts.ts';

export type CardState = 'active' | 'review' | 'finished' | 'upcoming' | 'past';

const BADGES: Readonly<Record<CardState, string>> = {
  active: 'Active',
  review: 'Please read',
  finished: 'Finished',
  upcoming: 'Upcoming',
  past: 'Finished',
};

export function drawGameCard(
  game: ChallengeGame,
  state: CardState,
  audience = '',
  ...actions: readonly HTMLElement[]
): HTMLElement {
  const title = game.pending ? 'To be announced' : game.name || 'Challenge';
  const rules = game.rules || 'Rules pending.';
  // A game that is over needs no more reading by the player, so its reasons are dropped.
  const review = state === 'past' || state === 'finished' ? '' : describeReasons(game.reviewReasons);
  return element(
    'article',
    { class: `challenge-card ${state}`, 'data-index': game.index },
    element(
      'header',
      { class: 'challenge-card-heading' },
      drawPicture(game),
      element(
        'div',
        {},
        element('span', { class: 'challenge-game-index' }, `Game ${game.index}`),
        element('h3', {}, title),
      ),
      element('span', { class: 'challenge-game-status' }, BADGES[state]),
    ),
    drawWinners(game),
    element(
      'div',
      { class: 'challenge-rules' },
      ...rules
        .split('\n')
        .filter(Boolean)
        .map((line) => element('p', {}, line)),
    ),
    ...(audience ? [element('p', { class: 'challenge-audience' }, audience)] : []),
    ...(review ? [element('p', { class: 'challenge-review' }, review)] : []),
    element(
      'footer',
      {},
      element(
        'span',
        { class: 'challenge-minimum' },
        'Minimum bet ',
        element('b', {}, formatMinimum(game.minUSD)),
      ),
      ...actions,
    ),
  );
}

function drawPicture({ game }: ChallengeGame): HTMLElement {
  const cardId = game && getGame(game)?.cardId;
  if (!cardId) return element('span', { class: 'challenge-picture', 'aria-hidden': 'true' }, '?');
  // The `alt` text is empty because the title beside the picture already names the game.
  return element('img', { class: 'challenge-picture', src: `/images/originals-svg/${cardId}.svg`, alt: '' });
}

/** Draws one mark for each possible winner. If there are more than ten, a mark stands for several. */
function drawWinners({ winners, capacity }: ChallengeGame): HTMLElement {
  const marks = Math.min(capacity, 10);
  // May be a fraction, and a mark that is partly reached counts as taken. With 7 winners of 25
  // there are 10 marks and `taken` is 2.8, so places 0, 1 and 2 are filled. A capacity of 0 gives
  // NaN, but then there are no marks to compare.
  const taken = ((winners ?? 0) * marks) / capacity;
  const seats = Array.from({ length: marks }, (_, place) =>
    element('i', { class: place < taken ? 'taken' : undefined }),
  );
  return element(
    'div',
    { class: 'challenge-progress' },
    element('span', { class: 'challenge-progress-track', 'aria-hidden': 'true' }, ...seats),
    element(
      'span',
      {},
      'Winners ',
      element('b', { class: 'number' }, `${winners ?? '—'} / ${capacity || '—'}`),
    ),
  );
}

function formatMinimum(minUSD: number | null): string {
  // The negated comparison also catches NaN, which `minUSD < 0` would let through.
  if (minUSD === null || !(minUSD >= 0)) return '—';
  return inDollars(minUSD);
}
