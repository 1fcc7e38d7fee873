import { drawing, element } from '../../dom.ts';
import { type CardHand, createCardHand, createPayoutSign } from '../kit/cards/table.ts';
import { getActiveHandIndex } from './legal-actions.ts';
import { handOutcome } from './outcome.ts';
import type { BlackjackRound } from './round.ts';

export interface BlackjackStage {
  readonly elements: readonly HTMLElement[];
  /** Draws the cards of a bet. Null: the table is empty. */
  show(round: BlackjackRound | null): void;
  /** Shows the payout of a bet that `show` has already drawn. */
  settle(multiplier: number, payout: string): void;
}

const NO_HAND = { cards: [null, null], value: null };

export function createBlackjackStage(): BlackjackStage {
  const dealer = createCardHand('Dealer', { id: 'blackjackDealerHand' });
  const hands = element('div', { id: 'blackjackPlayerHands', class: 'blackjack-player-hands' });
  const payout = createPayoutSign('blackjackMultiplier');
  const table = element(
    'div',
    { class: 'card-cloth blackjack-table' },
    dealer.element,
    element('div', { class: 'blackjack-middle' }, drawRules(), payout.element),
    hands,
  );
  let players: CardHand[] = [];

  const seat = (count: number) => {
    if (players.length === count) return;
    players = Array.from({ length: count }, (_, i) =>
      createCardHand(count === 1 ? 'Player' : `Player ${i + 1}`, { 'data-hand': i }),
    );
    hands.replaceChildren(...players.map((player) => player.element));
    hands.classList.toggle('split', count > 1);
  };

  const show: BlackjackStage['show'] = (round) => {
    payout.hide();
    seat(round?.player.length ?? 1);
    const isOver = round !== null && !round.active;
    const outcomes = round?.player.map((hand) => (isOver ? handOutcome(hand, round) : null)) ?? [];
    const active = round ? getActiveHandIndex(round) : -1;
    const { cards, value } = round?.dealer ?? NO_HAND;
    const isHiding = round?.active && cards.length === 1;
    const hasDealerWon = isOver && outcomes.every((outcome) => outcome === 'loss');
    dealer.show(isHiding ? [...cards, null] : cards, value, hasDealerWon ? 'ahead' : null);
    for (const [i, player] of players.entries()) {
      const { cards, value } = round?.player[i] ?? NO_HAND;
      player.show(cards, value, outcomes[i]);
      player.element.classList.toggle('current', i === active);
      player.element.classList.toggle('bust', (value ?? 0) > 21);
    }
  };
  show(null);

  return {
    elements: [table],
    show,
    settle: payout.show,
  };
}

/** Draws the rules that are printed on the table. */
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
