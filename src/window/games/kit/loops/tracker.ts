import { outcomeOfBet } from '../../../../common/outcome.ts';
import { RecentMap } from '../../../../common/recent.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import { isPublicLabel } from '../../../panels/rh-rules.ts';
import type { LocalRule, Outcome, Row } from '../bet.ts';
import type { Desk } from '../desk.ts';
import { MAX_TRACKED_BETS } from './house-bets.ts';
import type { Run } from './run.ts';
import type { ResultRow, RunScreen } from './run-screen.ts';
import { isHit } from './stop-rules.ts';

const NO_NUMBER = 'The public number of a bet has not come: no bet-ID rule was applied to it.';

export interface TrackerOptions {
  readonly desk: Desk;
  readonly screen: RunScreen;
  /** How the row names a bet once its public number is known; null: it stays as it is. */
  readonly label: (bet: HouseBet) => string | null;
  readonly run: Pick<Run, 'number' | 'areRulesResting' | 'report'>;
  /** A row meets every stop rule that is on: once a run. */
  readonly onHit: () => void;
}

export interface Listing {
  /** The run in which the bet was sent. */
  readonly run: number;
  /** Whether the row may stop its run; one that comes too late only appears. */
  readonly acts: boolean;
  readonly localRule: LocalRule;
}

interface Listed extends Listing {
  readonly row: ResultRow;
  isStopped: boolean;
  /** It has met the rules of its moment, and none of them waits for its public number. */
  isDecided: boolean;
}

export interface ResultTracker {
  /** A new run: the next hit counts, unless whoever drives the game judges its bets himself. */
  begin(isJudged: boolean): void;
  /** The bet has its row already. */
  has(id: string): boolean;
  /** Lists a result. True: it has met the stop rules. */
  add(result: Outcome, row: Row, listing: Listing): boolean;
  /** Marks a row as if it had met the stop rules, also one that is still to come. */
  mark(id: string): void;
}

/** The rows of a game, the public numbers that come before or after them, and the decisions that wait for these. */
export function trackResults({ desk, screen, label, run, onHit }: TrackerOptions): ResultTracker {
  const { rhPanel } = desk;
  const listed = new RecentMap<string, Listed>(MAX_TRACKED_BETS);
  let isLatched = false;
  let marked = '';

  function check(bet: Listed): void {
    const { row } = bet;
    const isPublic = isPublicLabel(row.label);
    const tell = (text: string, tone?: 'error') => run.report.add(text, tone, bet.run);
    // The player may want to post it himself.
    const tellNumber = () => isPublic && tell(`Bet ${row.label} was the hit.`);
    if (bet.isStopped) {
      tellNumber();
      if (isPublic) rhPanel.flushPendingPost(row.label, row.element, tell);
      return;
    }
    if (isLatched || !bet.acts || bet.run !== run.number) return;
    // The casino's own bet id is no public number: the rules on that one wait for the live feed.
    const byNumber = rhPanel.evaluateBetId(isPublic ? row.label : '');
    if (bet.isDecided && !byNumber.enabledAny) return;
    bet.isDecided = !byNumber.enabledAny;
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

  /** The number of a listed bet has not come. */
  function miss({ run: ofRun, isStopped }: Listed): void {
    if (rhPanel.evaluateBetId('').enabledAny) run.report.warn(NO_NUMBER);
    if (isStopped) run.report.add('The public number of the hit has not come.', undefined, ofRun);
  }

  return {
    begin(isJudged) {
      isLatched = isJudged || run.areRulesResting;
    },
    has: (id) => listed.has(id),
    add({ id, amount, payout, multiplier }, content, listing) {
      const look = outcomeOfBet(amount, payout, multiplier);
      const row = screen.addRow({ betId: id, look, ...content });
      const bet: Listed = { ...listing, row, isStopped: false, isDecided: false };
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
