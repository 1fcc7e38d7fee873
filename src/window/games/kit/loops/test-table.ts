import { ManualClock } from '../../../../common/clock.ts';
import type { Fields } from '../../../../common/json.ts';
import type { GameParams } from '../../../../common/session.ts';
import { Emitter } from '../../../../common/signal.ts';
import type { CasinoAnswer } from '../../../casino/answer.ts';
import { HouseBets } from '../../../casino/house-bets.ts';
import type { BetIdEvaluation } from '../../../panels/rh-rules.ts';
import type { Desk } from '../desk.ts';
import { NO_SCRIPT } from '../no-script.ts';
import type { Remark, ResultRow, RowContent, RunScreen, TypedAmount } from './run-screen.ts';

/** Builds a desk and a screen without a page. The test plays the timer, the casino and the player. */
export function sit() {
  const log: string[] = [];
  const clock = new ManualClock();
  const field = (text: string): TypedAmount & { text: string; typed: Emitter<void> } => ({
    text,
    typed: new Emitter<void>(),
    write(value) {
      this.text = String(value);
    },
    move(value) {
      this.write(value);
    },
  });
  const table = {
    log,
    tick: () => {},
    periodMs: 0,
    betId: { enabledAny: false, matched: false, digits: '' } as BetIdEvaluation,
    isAdvanced: false,
    isSequential: false,
    entered: 0,
    bets: [] as {
      body: Fields;
      verb: string;
      answer: (answer: CasinoAnswer) => Promise<void>;
      fail: (error?: Error) => Promise<void>;
      isConfirmed: boolean;
    }[],
    rows: [] as (RowContent & ResultRow & { stopped: boolean })[],
    steps: { win: { action: 'reset', percent: '0' }, loss: { action: 'reset', percent: '0' } },
    amount: field('1'),
    stopOnWin: field('0'),
    stopOnLoss: field('0'),
    betsLeft: 0,
    limit: 0,
    message: '',
    sums: '',
    state: 'idle',
    /** Null: the casino doesn't answer. An error: it answers with something else. */
    openBets: [] as readonly string[] | Error | null,
    /** How often the casino was asked for its open bets. */
    questions: 0,
    isTaken: false,
    clock,
    houseBets: new HouseBets(clock),
    rate: 1 as number | null,
    unitChanged: new Emitter<(typed: number) => number | null>(),
    strangers: new Emitter<string>(),
    startClicked: new Emitter<void>(),
    tabChanged: new Emitter<void>(),
    changed: new Emitter<void>(),
  };
  const desk: Desk = {
    params: { accessToken: 'token', betIntervalMs: 100 } as GameParams,
    unit: {
      currency: 'btc',
      name: 'BTC',
      decimals: 8,
      usdRate: 1,
      toStake: (typed) => (table.rate === null ? null : typed / table.rate),
      toDisplay: (amount) => (table.rate === null ? null : amount * table.rate),
      formatMoneyCell: String,
      formatProfit: String,
      quote: () => {
        throw new Error('Not at this table.');
      },
      hint: () => '',
      clampMinimumBet: (typed) => typed,
      changed: table.unitChanged,
      ratesChanged: new Emitter<void>(),
    },
    flow: {
      isAdvancedActive: () => table.isAdvanced,
      needsEachResult: () => table.isAdvanced,
      tryEnter() {
        if (table.isSequential && table.entered > 0) return false;
        table.entered += 1;
        return true;
      },
      leave: () => {
        table.entered -= 1;
      },
    },
    code: NO_SCRIPT,
    clock: table.clock,
    query: async () => '',
    openBets: async () => {
      table.questions += 1;
      if (table.openBets === null) throw new Error('No answer.');
      if (table.openBets instanceof Error) throw table.openBets;
      return table.openBets;
    },
    claimGame: async () => (table.isTaken ? 'Another window plays.' : () => log.push('given back')),
    whatHoldsBetsUp: () => null,
    rhPanel: {
      evaluateBetId: (label) => ({ ...table.betId, matched: table.betId.enabledAny && label.endsWith('7') }),
      postOnHit: (label) => log.push(`post ${label}`),
      flushPendingPost: (label) => log.push(`flush ${label}`),
      setLastBetId: () => {},
    },
    betLimit: {
      whyNot: () => '',
      reset: () => {
        table.betsLeft = table.limit;
      },
      resume: () => {},
      consume: () => table.limit > 0 && --table.betsLeft <= 0,
      isLimitReached: () => table.limit > 0 && table.betsLeft <= 0,
      getLimit: () => table.limit,
      getCount: () => table.betsLeft,
      end: () => {},
      countRounds: () => {},
    },
    stopManager: { playSound: () => log.push('sound') },
    houseBets: table.houseBets,
    strangers: table.strangers,
    unloading: new Emitter<void>(),
    send: (_game, body, verb = 'bet', watch) =>
      new Promise((resolve, reject) => {
        const settle = (act: () => void) => {
          act();
          return new Promise<void>((done) => setTimeout(done));
        };
        table.bets.push({
          body: body as Fields,
          verb,
          answer: (answer) => settle(() => resolve(answer)),
          fail: (error = new Error('lost')) => settle(() => reject(error)),
          isConfirmed: watch?.isConfirmed === true,
        });
      }),
    every: (period, tick) => {
      // Slow timers belong to the window, not to the run.
      if (period >= 1000) return () => {};
      table.tick = tick;
      table.periodMs = period;
      return () => {
        table.tick = () => {};
      };
    },
    announceRunning: (running) => log.push(`running ${running}`),
  };
  let said: Remark = { text: '' };
  const say: RunScreen['say'] = (text, tone) => {
    said = { text, tone };
    table.message = text;
  };
  const screen: RunScreen = {
    amount: table.amount,
    advanced: {
      isOpen: () => table.isAdvanced,
      hasLimit: () => [table.stopOnWin, table.stopOnLoss].some(({ text }) => Number(text) > 0),
      movesStake: () => Object.values(table.steps).some(({ action }) => action === 'increase'),
      step: (side) => table.steps[side],
      stopOnWin: table.stopOnWin,
      stopOnLoss: table.stopOnLoss,
      limits: [table.stopOnWin, table.stopOnLoss],
    },
    startClicked: table.startClicked,
    tabChanged: table.tabChanged,
    changed: table.changed,
    get said() {
      return said;
    },
    drawSoon: (draw) => draw(),
    showSums: (text) => {
      table.sums = text;
    },
    showRun: (state) => {
      table.state = state;
    },
    say,
    clearError: () => say(''),
    addRow(content) {
      const row = {
        ...content,
        element: {} as HTMLElement,
        label: content.betId,
        stopped: false,
        markStop() {
          row.stopped = true;
        },
      };
      table.rows.unshift(row);
      return row;
    },
  };
  return { table, desk, screen, start: () => table.startClicked.emit() };
}
