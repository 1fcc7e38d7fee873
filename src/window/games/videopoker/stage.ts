import { Emitter, type Signal } from '../../../common/signal.ts';
import { actionButton, element } from '../../dom.ts';
import { cardText, type PlayingCard } from '../kit/cards/card.ts';
import { drawCard } from '../kit/cards/drawing.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { CATEGORIES, type Category } from './hand.ts';

export interface VideoPokerStage {
  readonly element: HTMLElement;
  /** The player has clicked a line of the paytable. */
  readonly picked: Signal<Category>;
  /** Marks the target hand in the paytable. */
  mark(category: Category): void;
  lock(isLocked: boolean): void;
  /** Shows the dealt cards. Null: there are none. `held`: the positions of the cards to keep. */
  deal(cards: readonly PlayingCard[] | null, held: readonly number[]): void;
  /** Shows the hand after the draw, and its result. */
  draw(final: readonly PlayingCard[], multiplier: number, description: string): void;
}

/** Creates the paytable, and below it the dealt and the final hand. */
export function createVideoPokerStage(): VideoPokerStage {
  const picked = new Emitter<Category>();
  const lines = Object.entries(CATEGORIES).flatMap(([category, { label, multiplier }]) => {
    if (multiplier === null) return [];
    const line = actionButton(
      () => picked.emit(category as Category),
      { class: 'vp-line', 'data-category': category },
      element('span', {}, label),
      element('b', { class: 'number' }, `${multiplier}x`),
    );
    return [line];
  });
  walkWithArrows(lines, 1);
  const dealt = createSlots('vpInitialHand', 'Dealt hand');
  const drawn = createSlots('vpFinalHand', 'Final hand');
  const result = element('strong', { class: 'vp-result number' }, '—');
  const description = element('span');
  const verdict = element('div', { class: 'vp-verdict' }, result, description);
  let held: readonly PlayingCard[] = [];

  const showResult = (text: string, said: string, look: 'win' | 'tie' | 'loss' | '') => {
    result.textContent = text;
    description.textContent = said;
    verdict.dataset.look = look;
  };

  return {
    element: element(
      'div',
      { class: 'vp-table' },
      element('div', { class: 'vp-paytable', role: 'group', 'aria-label': 'Paytable' }, ...lines),
      element(
        'div',
        { class: 'vp-hand-panel' },
        element('div', { class: 'vp-caption' }, 'Dealt'),
        dealt.element,
        element('div', { class: 'vp-caption' }, 'Final hand'),
        drawn.element,
        verdict,
      ),
    ),
    picked,
    mark(category) {
      for (const line of lines) {
        line.setAttribute('aria-pressed', String(line.dataset.category === category));
      }
    },
    lock(isLocked) {
      for (const line of lines) line.disabled = isLocked;
    },
    deal(cards, places) {
      held = places.map((place) => cards![place]!);
      dealt.show(cards, held);
      drawn.show(null, []);
      showResult('—', '', '');
    },
    draw(final, multiplier, said) {
      drawn.show(final, held);
      showResult(formatTimes(multiplier), said, multiplier > 1 ? 'win' : multiplier === 1 ? 'tie' : 'loss');
    },
  };
}

/** Creates five places for cards. A card that is already in its place doesn't turn over again. */
function createSlots(id: string, label: string) {
  const slots = Array.from({ length: 5 }, () => {
    const slot = element(
      'div',
      { class: 'vp-slot' },
      drawCard(null),
      element('span', { class: 'vp-held' }, 'HELD'),
    );
    return { slot, face: '' };
  });
  return {
    element: element(
      'div',
      { id, class: 'vp-hand', role: 'group', 'aria-label': label },
      ...slots.map(({ slot }) => slot),
    ),
    show(cards: readonly PlayingCard[] | null, held: readonly PlayingCard[]) {
      for (const [i, place] of slots.entries()) {
        const card = cards?.[i] ?? null;
        const isHeld = card !== null && held.some((one) => cardText(one) === cardText(card));
        const face = card ? cardText(card) : '';
        place.slot.dataset.held = isHeld ? '1' : '0';
        if (face === place.face) continue;
        place.face = face;
        place.slot.firstElementChild!.replaceWith(drawCard(card, { isTurning: card !== null }));
      }
    },
  };
}
