import type { Fields } from '../../../common/json.ts';
import type { RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import { type PlayingCard, readCard } from '../kit/cards/card.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { fixEdgeGuess, type Guess, legalGuesses, oddsDirection, type Random } from './guesses.ts';
import type { HiloHand, HiloPlan } from './plans.ts';

type OpenHand = Hand<HiloPlan, HiloHand>;

/** Without a script's decision, plays the likeliest guess and cashes out. Null: `startCard` is no card. */
export function scriptPlan(startCard: unknown, random: Random): HiloPlan | null {
  const card = readCard(startCard);
  return (
    card && {
      startCard: card,
      next({ cards, multiplier }) {
        const last = cards.at(-1)!;
        return multiplier > 0 ? null : fixEdgeGuess(oddsDirection('highest', last, random), last);
      },
      isReached: () => false,
    }
  );
}

function actionsOf({ cards, multiplier }: HiloHand): readonly string[] {
  return [...legalGuesses(cards.at(-1) as PlayingCard), ...(multiplier > 0 ? ['cashout'] : [])];
}

/** Shows a hand to user scripts, and turns their decisions into steps. */
export const hiloScript = {
  describe: ({ id, state }: OpenHand): ScriptRound => ({
    id,
    active: true,
    betId: id,
    state: state.told,
    currentCard: state.cards.at(-1),
    cards: state.cards,
    openedCards: state.cards.length,
    payoutMultiplier: state.multiplier,
    availableActions: actionsOf(state),
  }),
  action: ({ verb, body }: Step): RoundAction => ({
    action: verb === 'next' ? String((body as Fields).guess) : verb,
  }),
  step({ action }: RoundAction, { state, stake }: OpenHand): Step | null {
    if (!actionsOf(state).includes(action)) return null;
    return action === 'cashout' ? cashOut(stake.identifier) : guessing(action as Guess);
  },
};

export const guessing = (guess: Guess): Step => ({ verb: 'next', name: 'guess', body: { guess } });
export const cashOut = (identifier: string): Step => ({
  verb: 'cashout',
  name: 'cash-out',
  body: { identifier },
});
