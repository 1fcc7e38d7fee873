import type { Fields } from '../../../../common/json.ts';
import type { ScriptContext } from '../../../../common/scripts/records.ts';
import { Figures } from './figures.ts';
import { WindowRequests } from './requests.ts';

export type Callback = (...args: unknown[]) => unknown;

/** The names in `vocabulary.ts` and the hooks in `hooks.ts` share this state. */
export class ScriptState {
  readonly figures = new Figures();
  readonly requests = new WindowRequests();
  onBet: Callback | null = null;
  onRound: Callback | null = null;
  onStop: Callback | null = null;
  /** The script has stopped itself. This can't be taken back. */
  mustStop = false;
  /** True during `onStop`. Only there can a script ask to start again. */
  isStopping = false;
  completedBetId: string | null = null;
  lastBet: Fields | undefined;

  readonly #remarks = new Set<string>();

  constructor(
    public context: ScriptContext,
    readonly log: (text: string) => void,
  ) {}

  /** Warns the script's author in the console. Each text appears only once. */
  remark(text: string): void {
    if (this.#remarks.has(text)) return;
    this.#remarks.add(text);
    this.log(text);
  }
}
