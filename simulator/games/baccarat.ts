import { type Card, drawCard, rankOf } from '../cards.ts';
import { game } from '../game.ts';

const CHOICES = ['tie', 'player', 'banker'] as const;
type Choice = (typeof CHOICES)[number];
type Stakes = Readonly<Record<Choice, unknown>>;

/** A result is six cards in the order of dealing: player, banker, player, banker, then the third cards. */
export const baccarat = game<Stakes, readonly Card[]>({
  title: 'Baccarat',
  path: 'baccarat/bet',
  identified: true,
  fields: CHOICES,
  example: { tie: 0, player: 1, banker: 0 },
  choose: ({ tie, player, banker }) => ({ tie, player, banker }),
  placements: (stakes) => CHOICES.map((choice) => stakes[choice]),
  draw: (_, draw) => Array.from({ length: 6 }, () => drawCard(draw)),
  settle(stakes, shoe) {
    const { playerCards, bankerCards } = deal(shoe);
    const lead = pointsOf(playerCards) - pointsOf(bankerCards);
    const result: Choice = lead === 0 ? 'tie' : lead > 0 ? 'player' : 'banker';
    const worth = {
      tie: result === 'tie' ? 9 : 0,
      // After a tie, the stakes on player and banker are returned.
      player: result === 'player' ? 2 : result === 'tie' ? 1 : 0,
      banker: result === 'banker' ? 1.95 : result === 'tie' ? 1 : 0,
    };
    return {
      multiplier: CHOICES.map((choice) => worth[choice]),
      state: { result, ...stakes, playerCards, bankerCards },
    };
  },
});

function pointsOf(cards: readonly Card[]): number {
  return cards.reduce((sum, card) => sum + (rankOf(card) < 10 ? rankOf(card) : 0), 0) % 10;
}

function deal([first, second, third, fourth, ...more]: readonly Card[]) {
  const playerCards = [first, third] as Card[];
  const bankerCards = [second, fourth] as Card[];
  const [player, banker] = [pointsOf(playerCards), pointsOf(bankerCards)];
  if (player >= 8 || banker >= 8) return { playerCards, bankerCards };
  const drawn = player <= 5 ? (more.shift() as Card) : null;
  if (drawn) playerCards.push(drawn);
  if (drawsThird(banker, drawn && pointsOf([drawn]))) bankerCards.push(more.shift() as Card);
  return { playerCards, bankerCards };
}

/**
 * Whether the banker draws a third card. `third`: the points of the player's third card. Null: there is none.
 */
function drawsThird(banker: number, third: number | null): boolean {
  if (third === null || banker <= 2) return banker <= 5;
  if (banker === 3) return third !== 8;
  return banker <= 6 && third >= (banker - 3) * 2 && third <= 7;
}
