import { outcomeOfBet } from '../../../../common/outcome.ts';
import { RecentMap } from '../../../../common/recent.ts';
import type { ErrorTone } from '../../../casino/answer.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import { isPublicLabel } from '../../../panels/rh-rules.ts';
import type { Cell, LocalRule, Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import { MAX_TRACKED_BETS } from './house-bets.ts';
import type { Run } from './run.ts';
import type { ResultRow, RunScreen } from './run-screen.ts';
import { isHit } from './stop-rules.ts';

const NO_NUMBER = 'At least one bet got no bet ID, so Mode RH could not check it.';

export interface TrackerOptions {
  readonly desk: Desk;
  readonly screen: RunScreen;
  /** Returns the new label of a row when the public number is known. Null keeps the old label. */
  readonly label: (bet: HouseBet) => string | null;
  readonly run: Pick<Run, 'number' | 'isScripted' | 'report'>;
  /** Called at the first hit of a run. */
  readonly onHit: () => void;
}

export interface Listing {
  /** The number of the run that sent the bet. */
  readonly run: number;
  /** False: the bet came too late to be a hit. */
  readonly acts: boolean;
  readonly localRule: LocalRule;
}

interface Listed extends Listing {
  readonly row: ResultRow;
  isStopped: boolean;
}

export interface ResultTracker {
  /** Called when a run begins. `isJudged`: a challenge judges the bets, so none of them is a hit. */
  begin(isJudged: boolean): void;
  /** Called when the player has pressed Stop. No other bet of this run can be a hit then. */
  end(): void;
  has(id: string): boolean;
  /** Adds a row for a result. Returns true if the bet is already known to be a hit. */
  add(result: Outcome, cells: readonly Cell[], listing: Listing): boolean;
  /** Marks the row of a bet as a hit, even if the row is added later. */
  mark(id: string): void;
}

/**
 * Lists the results of a game and finds the hit of each run. The public number of a bet may come before or
 * after its answer, and rules about it wait for it.
 */
export function trackResults({ desk, screen, label, run, onHit }: TrackerOptions): ResultTracker {
  const { rhPanel } = desk;
  const listed = new RecentMap<string, Listed>(MAX_TRACKED_BETS);
  let isLatched = false;
  let marked = '';

  function check(bet: Listed): void {
    const { row } = bet;
    const isPublic = isPublicLabel(row.label);
    const tell = (text: string, tone?: ErrorTone) => run.report.add(text, tone, bet.run);
    // The player may want to post the number in the chat.
    const tellNumber = () => isPublic && tell(`Bet ${row.label} was the hit.`);
    if (bet.isStopped) {
      tellNumber();
      if (isPublic) rhPanel.flushPendingPost(row.label, row.element, tell);
      return;
    }
    if (isLatched || !bet.acts || bet.run !== run.number) return;
    // Without a public number, the label is the casino's internal id. The rules must not read that one.
    const byNumber = rhPanel.evaluateBetId(isPublic ? row.label : '');
    if (!isHit(byNumber, bet.localRule)) return;
    isLatched = bet.isStopped = true;
    row.markStop();
    rhPanel.postOnHit(row.label, row.element, tell);
    onHit();
    tellNumber();
  }

  function name(bet: Listed, detail: HouseBet): void {
    const text = label(detail);
    if (!text) return;
    bet.row.label = text;
    if (bet.run === run.number) rhPanel.setLastBetId(text);
  }

  desk.houseBets.listen((detail) => {
    const bet = listed.get(detail.betId);
    if (!bet) return;
    name(bet, detail);
    check(bet);
  });

  function miss({ run: ofRun, isStopped }: Listed): void {
    if (rhPanel.evaluateBetId('').enabledAny) run.report.warn(NO_NUMBER);
    if (isStopped) run.report.add('The bet ID of the hit did not arrive.', undefined, ofRun);
  }

  return {
    begin(isJudged) {
      isLatched = isJudged || run.isScripted;
    },
    end() {
      isLatched = true;
    },
    has: (id) => listed.has(id),
    add({ id, amount, payout, multiplier }, cells, listing) {
      const look = outcomeOfBet(amount, payout, multiplier);
      const row = screen.addRow({ betId: id, look, cells });
      const bet: Listed = { ...listing, row, isStopped: false };
      if (id) {
        listed.set(id, bet);
        if (id === marked) row.markStop();
        const detail = desk.houseBets.find(id);
        if (detail) name(bet, detail);
        else void desk.houseBets.wait(id).then((found) => found ?? miss(bet));
      }
      check(bet);
      return bet.isStopped;
    },
    mark(id) {
      marked = id;
      listed.get(id)?.row.markStop();
    },
  };
}
