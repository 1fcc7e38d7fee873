import { element } from '../../dom.ts';
import type { PlayingCard } from '../kit/cards/card.ts';
import { drawCard } from '../kit/cards/drawing.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { moveSymbol } from './guesses.ts';
import type { HiloHand } from './plans.ts';

export interface HiloTable {
  readonly elements: readonly HTMLElement[];
  /** Deals the cards that are not on the table yet. Null: no hand is open, and the last one stays visible. */
  show(hand: HiloHand | null): void;
  /** Shows how the hand has ended. */
  end(hand: HiloHand): void;
}

const MOVES = {
  '>': ['▲', 'higher'],
  '<': ['▼', 'lower'],
  '=': ['=', 'the same'],
  '?': ['»', 'skipped'],
} as const;

export function createHiloTable(): HiloTable {
  const multiplier = element('span', { id: 'hiloMultiplier', class: 'number' }, '—');
  const count = element('span', { id: 'hiloOpenedCount', class: 'number' }, '0');
  const verdict = element('span', { class: 'hilo-verdict' });
  const track = element('div', { id: 'hiloCardsTrack', 'aria-label': 'Opened cards' });
  let dealt: readonly PlayingCard[] = [];

  const showLast = () => {
    track.scrollLeft = track.scrollWidth;
  };
  // Keeps the last card visible when the window gets narrower.
  new ResizeObserver(showLast).observe(track);

  const deal = ({ cards, guesses }: HiloHand) => {
    if (!dealt.every((card, i) => card === cards[i])) {
      track.replaceChildren();
      dealt = [];
    }
    for (let i = dealt.length; i < cards.length; i++) {
      if (i > 0) track.append(drawMove(moveSymbol(guesses[i - 1]!)));
      track.append(drawCard(cards[i]!, { isTurning: true }));
    }
    dealt = cards;
    showLast();
  };
  const say = (text: string, look: string) => {
    verdict.textContent = text;
    track.dataset.look = multiplier.dataset.look = look;
  };

  return {
    elements: [
      element(
        'div',
        { class: 'hilo-worth' },
        multiplier,
        element('span', { class: 'muted' }, 'Cards: ', count),
        verdict,
      ),
      track,
    ],
    show(hand) {
      if (!hand) return;
      deal(hand);
      multiplier.textContent = hand.guesses.length > 0 ? formatTimes(hand.multiplier) : '—';
      count.textContent = String(hand.cards.length);
      say('', '');
    },
    end(hand) {
      if (hand.multiplier > 0) say('Cashed out', 'won');
      else say('Wrong guess', 'lost');
    },
  };
}

function drawMove(symbol: keyof typeof MOVES): HTMLElement {
  const [sign, words] = MOVES[symbol];
  return element('span', { class: 'hilo-move', role: 'img', 'aria-label': words }, sign);
}
