import { element, setText } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Screen } from '../kit/screen.ts';
import type { RoundFeed } from './feed.ts';
import type { LiveGame } from './live-game.ts';

const SHOWN_ROUNDS = 12;
const HIGH = 10;
const MIDDLE = 2;

/** Returns the class of a multiplier, which decides its colour. */
export const rankOf = (multiplier: number) =>
  multiplier >= HIGH ? 'high' : multiplier >= MIDDLE ? 'middle' : 'low';

/**
 * Shows the state of the connection, and the last rounds in place of the player's own results. Returns the
 * bar that shows how much time is left to bet.
 */
export function createRoundHeader(
  { id, title, phases }: LiveGame,
  feed: RoundFeed,
  { summary, history: { element: pills } }: Screen,
): HTMLElement {
  const network = element('span', { id: `${id}Network`, class: 'round-network' });
  summary.append(network);
  pills.id = `${id}History`;
  pills.setAttribute('aria-label', `Recent ${title} rounds`);
  const left = element('div', { class: 'round-time-left' });
  let shown = '';
  let timed = '';

  const show = () => {
    const { isLive, connection, round, history } = feed;
    setText(network, connection);
    network.dataset.connected = String(isLive);

    const results = history.slice(0, SHOWN_ROUNDS).map(({ multiplier }) => multiplier ?? 0);
    if (String(results) !== shown) pills.replaceChildren(...results.map(createPill));
    shown = String(results);

    const duration = round?.status === phases[0] ? (round?.nextRoundIn ?? 0) : 0;
    const next = duration ? round!.id : '';
    if (next === timed) return;
    timed = next;
    for (const animation of left.getAnimations()) animation.cancel();
    if (duration) left.animate({ scale: ['1 1', '0 1'] }, { duration, fill: 'forwards' });
  };
  feed.changed.listen(show);
  show();

  return left;
}

function createPill(result: number): HTMLElement {
  return element(
    'span',
    { class: 'roll-pill round-result', 'data-rank': rankOf(result) },
    result ? formatTimes(result) : '—',
  );
}
