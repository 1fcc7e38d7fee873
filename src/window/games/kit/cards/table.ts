import { trimZeros } from '../../../../common/money/decimal.ts';
import { element } from '../../../dom.ts';
import { formatTimes } from '../multipliers.ts';
import { cardText, type PlayingCard } from './card.ts';
import { drawCard } from './drawing.ts';

/** The result of some cards on the table. `ahead`: these cards have won, but the player may have lost. */
const VERDICTS = { win: 'Win', loss: 'Loss', tie: 'Push', ahead: 'Wins' } as const;
export type HandVerdict = keyof typeof VERDICTS;

export interface CardHand {
  readonly element: HTMLElement;
  /** Null in `cards` is a face-down card. */
  show(cards: readonly (PlayingCard | null)[], points: number | null, verdict?: HandVerdict | null): void;
}

/** The cards of the player or the dealer, with their points and their result. */
export function createCardHand(
  title: string,
  attributes: Readonly<Record<string, string | number>>,
): CardHand {
  const score = element('strong', { class: 'number', 'aria-label': `${title} total` }, '—');
  const verdict = element('span', { class: 'card-verdict' });
  const row = element('div', { class: 'card-row', role: 'group', 'aria-label': `${title} cards` });
  const root = element(
    'div',
    { class: 'card-hand', ...attributes },
    element('div', { class: 'card-hand-title' }, title, score, verdict),
    row,
  );
  return {
    element: root,
    show(cards, points, has = null) {
      lay(row, cards);
      score.textContent = points === null ? '—' : String(points);
      verdict.textContent = has && VERDICTS[has];
      root.dataset.verdict = has ?? '';
    },
  };
}

/** Keeps the cards that lie there already, and deals only the new ones. */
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

export interface PayoutSign {
  readonly element: HTMLElement;
  /** `paid`: the amount with its unit, as the rows show it. */
  show(multiplier: number, paid: string): void;
  hide(): void;
}

/** The payout of the last bet, in the middle of the table. */
export function createPayoutSign(id: string): PayoutSign {
  const times = element('strong', { id, class: 'number' });
  const payout = element('span', { class: 'number' });
  const root = element('div', { class: 'card-payout', hidden: true }, times, payout);
  return {
    element: root,
    show(multiplier, paid) {
      times.textContent = formatTimes(multiplier);
      payout.textContent = trimZeros(paid);
      root.dataset.verdict = multiplier === 1 ? 'tie' : multiplier > 1 ? 'win' : 'loss';
      root.hidden = false;
    },
    hide() {
      root.hidden = true;
    },
  };
}
