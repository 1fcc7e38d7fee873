import { messageOf } from '../../../common/errors.ts';
import { refuse } from '../../typing.ts';
import type { Planner } from './planner-client.ts';
import { normalizeTarget, type VideoPokerTarget } from './target.ts';
import type { TargetControls } from './target-controls.ts';
import { FAILURES } from './texts.ts';

export interface TargetCheck {
  /** Null: the controls describe no hand that can be had; `why` says so. */
  readonly target: VideoPokerTarget | null;
  readonly why: string;
  /** Whether any hand meets the target is still being worked out. */
  readonly isPending: boolean;
}

/** Reads the target whenever the player changes it, and tells him beside the field what is wrong with it. */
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
