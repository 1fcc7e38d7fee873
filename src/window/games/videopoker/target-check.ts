import { messageOf } from '../../../common/errors.ts';
import { refuse } from '../../typing.ts';
import type { Planner } from './planner-client.ts';
import { normalizeTarget, type VideoPokerTarget } from './target.ts';
import type { TargetControls } from './target-controls.ts';
import { FAILURES } from './texts.ts';

export interface TargetCheck {
  /** Null: the controls describe no possible hand. `why` is the reason. */
  readonly target: VideoPokerTarget | null;
  readonly why: string;
  /** Whether the planner is still checking that a hand can meet the target. */
  readonly isPending: boolean;
}

/** Checks the target after each change, and tells the player beside the field what is wrong with it. */
export function checkTarget(controls: TargetControls, planner: Planner): { readonly now: TargetCheck } {
  let now: TargetCheck;

  const say = (check: TargetCheck) => {
    now = check;
    refuse(controls.select, check.why);
  };
  const read = () => {
    let target: VideoPokerTarget;
    try {
      target = normalizeTarget(controls.readTarget());
    } catch (error) {
      return say({
        target: null,
        why: messageOf(error),
        isPending: false,
      });
    }
    const asked: TargetCheck = { target, why: '', isPending: true };
    say(asked);
    planner.ask('prepare', target).then(
      ({ possible }) => {
        if (now !== asked) return;
        if (possible) say({ ...asked, isPending: false });
        else say({ target: null, why: FAILURES.impossible, isPending: false });
      },
      (error) => {
        if (now === asked) say({ target: null, why: String(error), isPending: false });
      },
    );
  };
  controls.changed.listen(read);
  read();
  return {
    get now() {
      return now;
    },
  };
}
