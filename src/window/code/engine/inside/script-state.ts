import { getGame } from '../../../../common/games.ts';
import type { Fields } from '../../../../common/json.ts';
import type { LastBet, ScriptContext } from '../../../../common/scripts/records.ts';
import { Figures } from './figures.ts';
import { WindowRequests } from './requests.ts';
import { toBetRecord } from './results.ts';

export type Callback = (...args: unknown[]) => unknown;

/** What the names in `vocabulary.ts` read and change. It is the same for both forms of scripts. */
export class ScriptState {
  readonly figures = new Figures();
  readonly requests = new WindowRequests();
  onBet: Callback | null = null;
  onRound: Callback | null = null;
  onStop: Callback | null = null;
  /** The script has stopped itself. This can't be taken back. */
  mustStop = false;
  /** The run has ended. Only now can a script ask to start again. */
  hasEnded = false;
  completedBetId: string | null = null;
  lastBet: Fields | undefined;

  readonly #remarks = new Set<string>();

  constructor(
    public context: ScriptContext,
    readonly log: (text: string) => void,
  ) {}

  /** Counts a settled bet, before the script hears of it. */
  count(bet: LastBet): void {
    const { context, figures } = this;
    const b2bMultiplier = figures.count(bet, context.run);
    const { rollNumber, betNumber } = figures.read(context.run);
    this.completedBetId = bet.active === false && typeof bet.id === 'string' ? bet.id : null;
    this.lastBet = {
      ...toBetRecord(getGame(context.game, 'script')!, bet),
      rollNumber,
      betNumber,
      win: bet.outcome === 'win',
      b2bMultiplier,
      ...linkTo(bet, context),
    };
  }

  /** Warns the script's author in the console. Each text appears only once. */
  remark(text: string): void {
    if (this.#remarks.has(text)) return;
    this.#remarks.add(text);
    this.log(text);
  }
}

function linkTo({ id }: LastBet, { casinoUrl }: ScriptContext) {
  if (!casinoUrl) return {};
  const site = casinoUrl.replace(/\/+$/, '');
  return { deepLink: `${site}/?betId=${encodeURIComponent(id)}&modal=bet` };
}
