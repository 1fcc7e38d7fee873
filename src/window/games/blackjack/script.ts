import type { RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { secureIdentifier } from '../kit/loops/identifier.ts';
import { deriveLegalActions, getActiveHandIndex, insurancePending } from './legal-actions.ts';
import type { BlackjackAction, BlackjackRound } from './round.ts';

interface Choices {
  /** What a challenge or the balance forbids in this bet. "0:double": doubling the first hand of cards. */
  readonly denied: ReadonlySet<string>;
}

export const stepOf = (action: BlackjackAction): Step => ({
  verb: 'next',
  name: action === 'noInsurance' ? 'answer about insurance' : action,
  body: { action, identifier: secureIdentifier() },
});
export const actionOf = (step: Step) => (step.body as { readonly action: BlackjackAction }).action;

/** Returns the legal actions without insurance and without those that are denied. */
export function offeredActions(round: BlackjackRound, { denied }: Choices): readonly BlackjackAction[] {
  const hand = getActiveHandIndex(round);
  return deriveLegalActions(round).filter(
    (action) => action !== 'insurance' && !denied.has(`${hand}:${action}`),
  );
}

type OpenHand = Hand<Choices, BlackjackRound>;

/** Shows a bet to user scripts, and turns their decisions into steps. */
export const blackjackScript = {
  describe({ id, state, choices }: OpenHand): ScriptRound | null {
    // The game always declines insurance by itself.
    if (insurancePending(state)) return null;
    const activeHandIndex = getActiveHandIndex(state);
    const { player, dealer } = state;
    return {
      id,
      active: true,
      betId: id,
      state: { player, dealer: [dealer] },
      player,
      dealer: [dealer],
      activeHandIndex,
      cards: player[activeHandIndex]?.cards ?? [],
      availableActions: offeredActions(state, choices),
    };
  },
  action: (step: Step): RoundAction => ({ action: actionOf(step) }),
  step({ action }: RoundAction, { state, choices }: OpenHand): Step | null {
    const chosen = offeredActions(state, choices).find((offered) => offered === action);
    return chosen ? stepOf(chosen) : null;
  },
};
