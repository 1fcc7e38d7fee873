import type { RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { readPlaces } from './hand-record.ts';
import { bestExpectedHold } from './planner.ts';
import type { VideoPokerHand } from './round.ts';

type OpenHand = Pick<Hand<unknown, VideoPokerHand>, 'stake' | 'state'>;

export const cardsAt = ({ initial }: VideoPokerHand, places: readonly number[]) =>
  places.map((place) => initial[place]!);

/** The draw that keeps the cards of these places. */
export const drawing = ({ stake: { identifier }, state }: OpenHand, places: readonly number[]): Step => ({
  verb: 'next',
  name: 'draw',
  body: { held: cardsAt(state, places), identifier },
});

/** The dealt hand as user scripts see it. */
export const describeDeal = ({ id, initial }: VideoPokerHand): ScriptRound => ({
  id,
  active: true,
  betId: id,
  cards: initial,
  initialHand: initial,
  state: { initialHand: initial, playerHand: initial },
  // What `videoPokerGetOptimalHold` answers with.
  optimalHold: { initialHand: initial, heldIndices: bestExpectedHold(initial).heldIndices },
  availableActions: ['draw'],
});

// Scripts count places from 1.
export const holding = (places: readonly number[]): RoundAction => ({
  action: 'draw',
  hold: places.map((place) => place + 1),
});

/** The places that a script keeps; null: it has named others than a hand has. */
export const heldPlaces = ({ action, hold }: RoundAction): readonly number[] | null =>
  action === 'draw' && Array.isArray(hold) ? readPlaces(hold.map((place) => place - 1)) : null;
