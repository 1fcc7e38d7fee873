import type { Level } from '../../../common/choices.ts';
import { element } from '../../dom.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createTotal } from '../kit/total.ts';
import { drawEmblem } from './emblem.ts';
import { POSITIONS, type Position, positions, type Spread, type TarotCard } from './model.ts';

export interface TarotStage {
  readonly elements: readonly HTMLElement[];
  /** Lays the cards face down. */
  reset(level: Level): void;
  /** Turns the cards over, one after another. */
  turn(level: Level, spread: Spread, total: number): void;
}

/** The number of the emblem on the back of all cards. */
const BACK = 21;

export function createTarotStage(summary: HTMLElement): TarotStage {
  const cards = positions.map((position) => createCard(position));
  const board = element(
    'div',
    { id: 'tarotBoard', class: 'tarot-board', role: 'group', 'aria-label': 'Tarot cards' },
    ...cards.map((card) => card.element),
  );
  const total = createTotal();
  const pace = createPace();

  return {
    elements: [board, total.element],
    reset(level) {
      summary.textContent = capitalize(level);
      for (const card of cards) card.cover();
      total.reset();
    },
    turn(level, spread, paid) {
      const duration = pace();
      summary.textContent = capitalize(level);
      for (const [i, position] of positions.entries()) {
        cards[i]!.turn(spread[position], [0, 0.22 * i, 0.56 + 0.22 * i], duration);
      }
      total.show(paid, duration);
    },
  };
}

function createCard(position: Position) {
  const caption = POSITIONS[position];
  const value = element('span', { class: 'tarot-card-value number' });
  const number = element('span', { class: 'tarot-card-id' });
  const picture = element('div', { class: 'tarot-card-picture' });
  const face = element(
    'div',
    { class: 'tarot-card-face' },
    element('span', { class: 'tarot-card-label' }, caption),
    picture,
    value,
    number,
  );
  const back = element('div', { class: 'tarot-card-back' }, drawEmblem(BACK));
  const sheet = element('div', { class: 'tarot-card-sheet' }, face, back);
  const card = element('div', { class: `tarot-card ${position}`, role: 'img' }, sheet);

  return {
    element: card,
    cover() {
      card.classList.add('covered');
      card.setAttribute('aria-label', caption);
    },
    turn({ id, multiplier }: TarotCard, offset: number[], duration: number) {
      card.classList.remove('covered');
      picture.replaceChildren(drawEmblem(id));
      value.textContent = formatTimes(multiplier);
      number.textContent = `No. ${id}`;
      card.dataset.cardId = String(id);
      card.setAttribute('aria-label', `${caption}, ${value.textContent}, card ${id}`);
      arrive(sheet, { rotate: ['y 180deg', 'y 180deg', 'y 0deg'], offset }, duration);
    },
  };
}
