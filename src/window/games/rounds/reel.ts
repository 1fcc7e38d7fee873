import { drawing, element } from '../../dom.ts';
import { arrive } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Betting } from './betting.ts';
import type { RoundFeed } from './feed.ts';
import type { Slot } from './flight.ts';
import { rankOf } from './header.ts';

const SHOWN = 9;
const MIDDLE = 4;
const LANDING_MS = 900;
/** Zeros stand for earlier rounds until their results are known. */
const UNKNOWN = Array<number>(SHOWN).fill(0);

const PHASES: Readonly<Record<string, string>> = {
  starting: 'Betting open',
  pending: 'The reel is turning',
  result: 'Result',
};

/** The shape of the gem for each class of multipliers. */
const GEMS: Readonly<Record<ReturnType<typeof rankOf>, string>> = {
  low: 'M12 3 21 12 12 21 3 12Z',
  middle: 'M12 2 21 7V17L12 22 3 17V7Z',
  high: 'M12 2 15 9 22 9 16.5 13.5 18.5 21 12 16.5 5.5 21 7.5 13.5 2 9 9 9Z',
};

/** Shows the reel of the round, and below it the player's bets with their targets. */
export function createReel(feed: RoundFeed, betting: Betting): HTMLElement {
  const track = element('div', { class: 'slide-track' });
  const reel = element('div', { id: 'slideReel', 'data-spinning': 'false' }, track);
  const readout = element('span', { class: 'slide-readout number' }, '—');
  const phase = element('div', { class: 'slide-phase' });
  const tickets = element('div', { class: 'slide-tickets' });
  const arena = element('div', { class: 'slide-arena' }, readout, phase, reel, tickets);
  let shown = '';

  const show = () => {
    const { round, history } = feed;
    const status = round?.status ?? '';
    phase.textContent = PHASES[status] ?? (feed.isLive ? 'Waiting for next round' : feed.connection);
    const told = (round?.numbers ?? []).filter((one) => one >= 1);
    const results = [...history.flatMap(({ multiplier }) => multiplier || []), ...UNKNOWN].slice(0, SHOWN);
    // If the casino sends no numbers, the latest result stands below the pointer.
    const resting = [...results.slice(-MIDDLE), ...results.slice(0, -MIDDLE)];
    const numbers = [...told, ...resting].slice(0, SHOWN);
    const state = `${round?.id} ${status} ${numbers}`;
    if (state === shown) return;
    shown = state;
    const result = status === 'result' ? (round?.multiplier ?? null) : null;
    readout.textContent = result === null ? '—' : formatTimes(result);
    readout.dataset.result = String(result !== null);
    arena.dataset.phase = status;
    reel.dataset.spinning = String(status === 'pending');
    if (result === null) {
      // The tiles are there twice, so that the reel can turn without a gap.
      track.replaceChildren(...[...numbers, ...numbers].map(createTile));
      track.style.translate = '';
      return;
    }
    const passing = [...numbers, ...numbers];
    numbers[MIDDLE] = result;
    track.replaceChildren(...[...passing, ...numbers].map(createTile));
    track.children[passing.length + MIDDLE]!.classList.add('selected');
    const place = `calc(var(--tile) * ${-passing.length})`;
    track.style.translate = place;
    arrive(track, { translate: ['0', place] }, LANDING_MS);
    arrive(readout, { opacity: [0, 0, 1], offset: [0, 0.8, 1] }, LANDING_MS);
  };
  feed.changed.listen(show);
  show();

  betting.changed.listen(() => {
    const here =
      betting.standing !== 'out' || betting.slots.some(({ bet }) => bet?.gameId === feed.round?.id);
    tickets.replaceChildren(...(here ? betting.slots.map(createTicket) : []));
  });
  return arena;
}

function createTile(multiplier: number): HTMLElement {
  const rank = rankOf(multiplier);
  return element(
    'div',
    { class: 'slide-tile', 'data-rank': rank },
    drawing('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true' }, drawing('path', { d: GEMS[rank] })),
    element('span', { class: 'number' }, multiplier ? formatTimes(multiplier) : '—'),
  );
}

function createTicket({ cashoutAt, bet }: Slot): HTMLElement {
  const state = !bet
    ? 'sent'
    : bet.active
      ? 'in'
      : bet.payout > bet.amount
        ? 'win'
        : bet.payout > 0
          ? 'tie'
          : 'loss';
  const sign = { sent: '…', in: '●', win: '✓', tie: '=', loss: '✗' }[state];
  return element(
    'span',
    { class: 'slide-ticket number', 'data-state': state },
    `${sign} ${formatTimes(cashoutAt)}`,
  );
}
