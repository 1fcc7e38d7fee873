import type { RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { readPlaces } from './hand-record.ts';
import { bestExpectedHold } from './planner.ts';
import type { VideoPokerHand } from './round.ts';

type OpenHand = Pick<Hand<unknown, VideoPokerHand>, 'stake' | 'state'>;

export const cardsAt = ({ initial }: VideoPokerHand, places: readonly number[]) =>
  places.map((place) => initial[place]!);

/** Returns the step that keeps the cards at these positions and draws the others. */
export const drawing = ({ stake: { identifier }, state }: OpenHand, places: readonly number[]): Step => ({
  verb: 'next',
  name: 'draw',
  body: { held: cardsAt(state, places), identifier },
});

/** Describes the dealt hand for user scripts. */
export const describeDeal = ({ id, initial }: VideoPokerHand): ScriptRound => ({
  id,
  active: true,
  betId: id,
  cards: initial,
  initialHand: initial,
  state: { initialHand: initial, playerHand: initial },
  // The script function `videoPokerGetOptimalHold` returns this.
  optimalHold: { initialHand: initial, heldIndices: bestExpectedHold(initial).heldIndices },
  availableActions: ['draw'],
});

// Scripts count the cards from 1.
export const holding = (places: readonly number[]): RoundAction => ({
  action: 'draw',
  hold: places.map((place) => place + 1),
});

/** Returns the positions of the cards that a script keeps. Null: the decision is not valid. */
export const heldPlaces = ({ action, hold }: RoundAction): readonly number[] | null =>
  action === 'draw' && Array.isArray(hold) ? readPlaces(hold.map((place) => place - 1)) : null;
