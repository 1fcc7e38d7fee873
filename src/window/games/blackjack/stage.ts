import { drawing, element } from '../../dom.ts';
import { cardText, type PlayingCard } from '../kit/cards/card.ts';
import { drawCard } from '../kit/cards/drawing.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import { getActiveHandIndex } from './legal-actions.ts';
import { handOutcome } from './outcome.ts';
import type { BlackjackHand, BlackjackRound } from './round.ts';

export interface BlackjackStage {
  readonly elements: readonly HTMLElement[];
  /** The table as it stands; null: nobody has any cards. */
  show(round: BlackjackRound | null): void;
  /** The end of a round, which `show` has drawn. */
  settle(multiplier: number, payout: string): void;
}

interface HandView {
  readonly element: HTMLElement;
  show(hand: BlackjackHand | null, look?: HandLook): void;
}

interface HandLook {
  /** The dealer's second card lies face down. */
  readonly isHidden?: boolean;
  readonly isCurrent?: boolean;
  readonly outcome?: 'win' | 'loss' | 'tie' | null;
}

export function createBlackjackStage(): BlackjackStage {
  const history = createRollHistory();
  const dealer = createHand('Dealer', { id: 'blackjackDealerHand' });
  const hands = element('div', { id: 'blackjackPlayerHands', class: 'blackjack-player-hands' });
  const multiplier = element('strong', { id: 'blackjackMultiplier', class: 'number' });
  const payout = element('span', { class: 'blackjack-payout number' });
  const result = element('div', { class: 'blackjack-result', role: 'status' }, multiplier, payout);
  const table = element(
    'div',
    { class: 'blackjack-table' },
    dealer.element,
    element('div', { class: 'blackjack-middle' }, drawRules(), result),
    hands,
  );
  let players: HandView[] = [];

  const seat = (count: number) => {
    if (players.length === count) return;
    players = Array.from({ length: count }, (_, i) =>
      createHand(count === 1 ? 'Player' : `Player ${i + 1}`, { 'data-hand': i }),
    );
    hands.replaceChildren(...players.map((player) => player.element));
    hands.classList.toggle('split', count > 1);
  };

  const show: BlackjackStage['show'] = (round) => {
    result.hidden = true;
    seat(round?.player.length ?? 1);
    const isOver = round !== null && !round.active;
    const outcomes = round?.player.map((hand) => (isOver ? handOutcome(hand, round) : null)) ?? [];
    const active = round ? getActiveHandIndex(round) : -1;
    const hasDealerWon = isOver && outcomes.every((outcome) => outcome === 'loss');
    dealer.show(round?.dealer ?? null, { isHidden: !isOver, outcome: hasDealerWon ? 'win' : null });
    for (const [i, player] of players.entries()) {
      player.show(round?.player[i] ?? null, { isCurrent: i === active, outcome: outcomes[i] ?? null });
    }
  };
  show(null);

  return {
    elements: [history.element, table],
    show,
    settle(times, paid) {
      const isPush = times === 1;
      multiplier.textContent = formatTimes(times);
      payout.textContent = paid;
      result.dataset.outcome = isPush ? 'tie' : times > 1 ? 'win' : 'loss';
      result.hidden = false;
      history.add(formatTimes(times), isPush ? null : times > 1);
    },
  };
}

const OUTCOME_TEXTS = { win: 'Win', loss: 'Loss', tie: 'Push' } as const;

function createHand(title: string, attributes: Readonly<Record<string, string | number>>): HandView {
  const score = element('strong', { class: 'number', 'aria-label': `${title} total` }, '—');
  const verdict = element('span', { class: 'blackjack-verdict' });
  const cards = element('div', { class: 'blackjack-cards', role: 'group', 'aria-label': `${title} cards` });
  const root = element(
    'div',
    { class: 'blackjack-hand', ...attributes },
    element('div', { class: 'blackjack-hand-title' }, title, score, verdict),
    cards,
  );
  return {
    element: root,
    show(hand, { isHidden = false, isCurrent = false, outcome = null } = {}) {
      const isWaiting = isHidden && hand?.cards.length === 1;
      lay(cards, hand ? [...hand.cards, ...(isWaiting ? [null] : [])] : [null, null]);
      score.textContent = hand ? String(hand.value) : '—';
      verdict.textContent = outcome ? OUTCOME_TEXTS[outcome] : '';
      root.dataset.outcome = outcome ?? '';
      root.classList.toggle('current', isCurrent);
      root.classList.toggle('bust', (hand?.value ?? 0) > 21);
    },
  };
}

/** Cards that lie there already stay as they are; only new ones are dealt. */
function lay(row: HTMLElement, cards: readonly (PlayingCard | null)[]): void {
  const faces = cards.map((card) => (card ? cardText(card) : ''));
  const lying = [...row.children] as HTMLElement[];
  const changed = faces.findIndex((face, i) => lying[i]?.dataset.face !== face);
  const kept = changed < 0 ? faces.length : changed;
  for (const old of lying.slice(kept)) old.remove();
  for (const [i, card] of cards.slice(kept).entries()) {
    const drawn = drawCard(card, { isTurning: card !== null });
    drawn.dataset.face = faces[kept + i];
    row.append(drawn);
  }
}

/** What every such table has printed on its cloth. */
function drawRules(): SVGSVGElement {
  const line = (id: string, y: number, text: string) => [
    drawing('path', { id, d: `M20 ${y} Q 250 ${y + 44} 480 ${y}`, class: 'blackjack-arc' }),
    drawing(
      'text',
      { class: 'blackjack-cloth' },
      drawing('textPath', { href: `#${id}`, startOffset: '50%' }, text),
    ),
  ];
  return drawing(
    'svg',
    { class: 'blackjack-rules', viewBox: '0 0 500 62', 'aria-hidden': 'true' },
    ...line('blackjackPays', 14, 'BLACKJACK PAYS 3 TO 2'),
    ...line('blackjackStands', 34, 'Dealer stands on 17'),
  );
}
