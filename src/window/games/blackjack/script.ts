import type { RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { secureIdentifier } from '../kit/loops/identifier.ts';
import { deriveLegalActions, getActiveHandIndex, insurancePending } from './legal-actions.ts';
import type { BlackjackAction, BlackjackRound } from './round.ts';

interface Choices {
  /** What a challenge or the balance does not allow in this round: "0:double" for the first hand. */
  readonly denied: ReadonlySet<string>;
}

/** A step as this game makes it. */
export const stepOf = (action: BlackjackAction): Step => ({
  verb: 'next',
  name: action === 'noInsurance' ? 'answer about insurance' : action,
  body: { action, identifier: secureIdentifier() },
});
export const actionOf = (step: Step) => (step.body as { readonly action: BlackjackAction }).action;

/** Never insurance, and nothing that is denied. */
export function offeredActions(round: BlackjackRound, { denied }: Choices): readonly BlackjackAction[] {
  const hand = getActiveHandIndex(round);
  return deriveLegalActions(round).filter(
    (action) => action !== 'insurance' && !denied.has(`${hand}:${action}`),
  );
}

type OpenHand = Hand<Choices, BlackjackRound>;

/** A round as user scripts see it, and the actions by which they play it. */
export const blackjackScript = {
  describe({ id, state, choices }: OpenHand): ScriptRound | null {
    // Insurance is always declined.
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
