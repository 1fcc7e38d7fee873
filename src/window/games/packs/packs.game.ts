import { type Fields, fieldsOf, isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import type { Outcome } from '../kit/bet.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes, reaches } from '../kit/multipliers.ts';
import { createPackControls } from './controls.ts';
import { CARDS, isSoundStop, meetsStop, PACK, type PackCard, type PackStop } from './model.ts';
import { createPackStage } from './stage.ts';

interface PacksResult extends Outcome {
  readonly cards: readonly PackCard[];
  readonly stop: PackStop;
  readonly isTargetHit: boolean;
}

export const game = strictGame<PackStop, PacksResult>({
  id: 'packs',
  idPrefix: 'pack',
  columns: ['BetId', 'Card IDs', 'Card x', 'Total x', 'Bet Size', 'Payout'],
  gridClass: 'pack-results-grid',
  advice: 'Check amount and the selected stop value.',

  build(screen, { unit }) {
    const controls = createPackControls();
    const stage = createPackStage(screen.summary);
    const collected = new Set<number>();
    screen.stage.classList.add('pack-stage');
    screen.stage.append(...stage.elements);
    screen.addStopRule(controls.row);

    return {
      settings: controls.settings,
      running: controls.lock,
      choices: () => (isSoundStop(controls.stop()) ? controls.stop() : null),
      request: (_stop, { amount, currency, identifier }) => ({ currency, amount, identifier }),
      read(bet, basics, stop) {
        const state = fieldsOf(bet.state);
        const cards = readCards(state);
        if (!cards) return null;
        // The collection belongs to the player, so late answers of an older run count too.
        for (const id of readCollection(state)) collected.add(id);
        stage.showCollection(collected.size);
        return {
          ...basics,
          cards,
          stop,
          side: reaches(basics.multiplier, 1) ? 'win' : 'loss',
          isTargetHit: meetsStop(stop, cards, basics.multiplier),
        };
      },
      row: ({ amount, payout, currency, multiplier, cards }) => [
        cards.map(({ id }) => id).join(' / '),
        formatTimes(Math.max(...cards.map((card) => card.multiplier))),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ stop, isTargetHit }) => ({ enabled: stop.mode !== 'none', matched: isTargetHit }),
      draw: ({ cards, multiplier }) => stage.open(cards, multiplier),
    };
  },
});

const isCardId = (id: unknown): id is number =>
  Number.isInteger(id) && Number(id) >= 1 && Number(id) <= CARDS;

/** Returns the cards of a pack. Null: the answer doesn't have five complete cards. */
function readCards({ cards }: Fields): readonly PackCard[] | null {
  if (!Array.isArray(cards) || cards.length !== PACK) return null;
  const pack = cards.filter(isRecord).flatMap(({ id, multiplier, isNew }) => {
    const read = parseAmount(multiplier);
    return isCardId(id) && Number.isFinite(read) ? [{ id, multiplier: read, isNew: isNew === true }] : [];
  });
  return pack.length === PACK ? pack : null;
}

/** Returns the numbers of all cards that the player owns. Empty if the list is not valid. */
function readCollection({ cardsCollected }: Fields): readonly number[] {
  return Array.isArray(cardsCollected) && cardsCollected.every(isCardId) ? cardsCollected : [];
}
