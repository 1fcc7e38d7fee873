import { element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { createTotal } from '../kit/total.ts';
import { drawCreature } from './creature.ts';
import { CARDS, formatCard, PACK, type PackCard, rarityOf } from './model.ts';

export interface PackStage {
  readonly elements: readonly HTMLElement[];
  /** Tears a pack open and lays out its cards. */
  open(pack: readonly PackCard[], total: number): void;
  showCollection(count: number): void;
}

/** The card whose creature is printed on the bag. */
const EMBLEM = 55;

export function createPackStage(summary: HTMLElement): PackStage {
  const slots = Array.from({ length: PACK }, (_, i) => createSlot(i + 1));
  const cards = element(
    'div',
    { id: 'packCards', class: 'pack-cards' },
    ...slots.map((slot) => slot.element),
  );
  const halves = ['top', 'bottom'].map((half) =>
    element('div', { class: `pack-foil-half ${half}` }, drawCreature(EMBLEM)),
  );
  const foil = element('div', { class: 'pack-foil', 'aria-hidden': 'true' }, ...halves);
  const table = element('div', { class: 'pack-table sealed' }, cards, foil);
  const total = createTotal('packTotal');
  const pace = createPace();
  const showCollection = (count: number) => {
    summary.textContent = `Collection ${count}/${CARDS}`;
  };
  showCollection(0);

  return {
    elements: [table, total.element],
    showCollection,
    open(pack, paid) {
      const duration = pace();
      table.classList.remove('sealed');
      for (const [i, slot] of slots.entries()) {
        slot.show(pack[i]!);
        // Each card moves from the middle, where the pack was, to its place.
        const away = `${(Math.floor(PACK / 2) - i) * 105}%`;
        const flight = { translate: [away, away, '0'], scale: [0.7, 0.7, 1], offset: [0, 0.35, 0.8] };
        arrive(slot.element, { ...flight, opacity: [0, 1, 1] }, duration);
      }
      const torn = { opacity: [1, 1, 0], offset: [0, 0.3, 0.75] };
      arrive(
        halves[0]!,
        { ...torn, translate: ['0', '0', '24% -50%'], rotate: ['0deg', '0deg', '24deg'] },
        duration,
      );
      arrive(halves[1]!, { ...torn, translate: ['0', '0', '0 16%'] }, duration);
      total.show(paid, duration);
    },
  };
}

function createSlot(place: number) {
  const picture = element('div', { class: 'pack-card-picture' });
  const id = element('div', { class: 'pack-card-id number' }, '—');
  const multiplier = element('div', { class: 'pack-card-multiplier number' }, '—');
  const caption = element('span', { class: 'pack-card-caption' }, 'ID');
  const top = element('div', { class: 'pack-card-top' }, element('span', {}, String(place)), caption, id);
  const slot = element('div', { class: 'pack-card unknown', role: 'img' }, top, picture, multiplier);
  slot.setAttribute('aria-label', `Card ${place}`);
  return {
    element: slot,
    show(card: PackCard) {
      const { name, color } = rarityOf(card.multiplier);
      slot.className = `pack-card ${name}`;
      slot.style.setProperty('--card-color', color);
      Object.assign(slot.dataset, {
        cardId: card.id,
        multiplier: card.multiplier,
        rarity: name,
        isNew: card.isNew ? '1' : '0',
      });
      picture.replaceChildren(drawCreature(card.id));
      id.textContent = `#${card.id}`;
      multiplier.textContent = formatCard(card.multiplier);
      slot.setAttribute('aria-label', `Card ${place}, ID ${card.id}, ${card.multiplier.toFixed(2)}x`);
    },
  };
}
