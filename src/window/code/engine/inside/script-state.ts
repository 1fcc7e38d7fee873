import type { Fields } from '../../../../common/json.ts';
import type { ScriptContext } from '../../../../common/scripts/records.ts';
import { Figures } from './figures.ts';
import { WindowRequests } from './requests.ts';

export type Callback = (...args: unknown[]) => unknown;

/** What the names that a script uses and the answers to its run have in common. */
export class ScriptState {
  readonly figures = new Figures();
  readonly requests = new WindowRequests();
  onBet: Callback | null = null;
  onRound: Callback | null = null;
  onStop: Callback | null = null;
  /** The script has stopped itself; nothing takes that back. */
  mustStop = false;
  /** `onStop` is running: only there can a script ask to be started again. */
  isStopping = false;
  completedBetId: string | null = null;
  lastBet: Fields | undefined;

  readonly #remarks = new Set<string>();

  constructor(
    public context: ScriptContext,
    readonly log: (text: string) => void,
  ) {}

  /** Tells the script's author in the console what he can hardly have meant, once. */
  remark(text: string): void {
    if (this.#remarks.has(text)) return;
    this.#remarks.add(text);
    this.log(text);
  }
}
