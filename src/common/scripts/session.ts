import { inTime, systemClock } from '../clock.ts';
import { fieldsOf, isRecord, recordsOf } from '../json.ts';
import { fiatValue, type MoneyValue } from '../money/stake.ts';
import { RecentMap } from '../recent.ts';
import { RUNTIME_CLOSED, type RunError, readFault, ScriptError } from './fault.ts';
import { buildPlan, mergeDecisions, readDecision, readRoundAction, STOP_PLAN } from './plan.ts';
import type {
  CodePlan,
  Hook,
  LastBet,
  RoundAction,
  RuntimeClient,
  ScriptContext,
  ScriptDecision,
  ScriptRound,
  StopPlan,
  StopReason,
} from './records.ts';
import { judge, RunTally } from './results.ts';
import type { Phase, ScriptSession, ScriptSessionOptions } from './session-types.ts';
import { countBytes, MAX_SCRIPT_BYTES } from './source.ts';

/** New console entries wait this long for effects, because one of them may clear the console. */
const EFFECTS_MS = 100;
const MAX_EFFECTS = 32;
const MAX_LOGS = 50;
const MAX_SEEN = 512;
const MAX_BATCH = 100;
const MAX_CHANNELS = 32;
const MAX_USERNAME = 200;

const STANDARD_BET = fiatValue('0.01', 'USD');

class Run {
  phase: Phase = 'idle';
  client: RuntimeClient | null = null;
  plan: CodePlan | null = null;
  /** Whether the plan still waits for a bet. */
  hasCandidate = false;
  /** Plans whose bets were not placed. They are used again. */
  readonly returned: CodePlan[] = [];
  /** The latest plan that the script has decided. `plan` may be an older one that is used again. */
  decided: CodePlan | null = null;
  /** The script's answer after a bet, for the next plan. */
  pending: ScriptDecision = {};
  baseBet: MoneyValue | null = null;
  lastBet: LastBet | null = null;
  round: ScriptRound | null = null;
  currency = '';
  usdRate = 0;
  error: RunError | null = null;
  stopReason: StopReason = { manual: false, error: null };
  heardOfStop = false;
  readonly tally = new RunTally();
  /** The bets in flight, each with its plan. */
  readonly submissions = new Map<string, CodePlan>();
  readonly seen = new RecentMap<string, true>(MAX_SEEN);
}

export function createScriptSession(options: ScriptSessionOptions): ScriptSession {
  const { game, runtimeFactory, getContext, getMoneyContext, dryRun = false } = options;
  const { onLog = () => {}, onEffects = () => {}, onPlan = () => {}, onStop = () => {} } = options;

  let generation = 0;
  let run = new Run();
  let lastStep: Promise<unknown> = Promise.resolve();

  function assertCurrent(asked: Run): void {
    if (asked !== run) throw new ScriptError('stale-run', 'This script run has ended.');
  }

  /** Calls to the script run one after another, in the order in which they were made. */
  function inTurn<T>(step: (run: Run) => Promise<T>): Promise<T> {
    const asked = run;
    const link = lastStep.then(() => {
      assertCurrent(asked);
      return step(asked);
    });
    lastStep = link.catch(() => {});
    return link;
  }

  /** Reads the page, and keeps the last known rate of the run's currency. */
  function readPage() {
    const page = getContext();
    const currency = page.currency?.toLowerCase() ?? '';
    if (currency === run.currency && page.usdRate && page.usdRate > 0) run.usdRate = page.usdRate;
    return { ...page, currency };
  }

  function makeContext(): ScriptContext {
    const page = readPage();
    const currency = run.currency || page.currency;
    const mode = run.plan?.mode ?? 'slow';
    const { balance = null, chatChannels = [] } = page;
    const isOwnBalance = isRecord(balance) && String(balance.currency).toLowerCase() === currency;
    return {
      apiVersion: 1,
      game,
      currency,
      fiatCurrency: page.fiatCurrency ?? 'USD',
      baseBet: run.baseBet ?? STANDARD_BET,
      balance: isOwnBalance ? balance : null,
      run: run.tally.read(run.submissions.size),
      lastBet: run.lastBet,
      round: run.round,
      settings: run.plan?.settings ?? {},
      mode,
      speed: { mode },
      stopping: run.phase === 'stopping' || run.phase === 'stopped',
      username: (page.username ?? '').slice(0, MAX_USERNAME),
      minBetSize: page.minBetSize ?? null,
      currencyPrecision: page.currencyPrecision ?? 8,
      conversionRates: page.conversionRates ?? {},
      chatChannels: chatChannels.slice(0, MAX_CHANNELS),
      casinoUrl: page.casinoUrl ?? '',
    };
  }

  async function ask(asked: Run, hook: Hook, args: readonly unknown[]): Promise<unknown> {
    const { decision, effects, logs } = await asked.client!.invoke(hook, args);
    assertCurrent(asked);
    const carryOut = async () => onEffects(effects.slice(0, MAX_EFFECTS));
    const carriedOut = !dryRun && effects.length ? carryOut() : null;
    // A new seed may take hours. The console entries don't wait for it: they may tell why it was wanted.
    if (carriedOut) await inTime(carriedOut, EFFECTS_MS, 'It takes longer.', systemClock).catch(() => {});
    assertCurrent(asked);
    for (const entry of logs.slice(0, MAX_LOGS)) onLog(entry);
    await carriedOut;
    assertCurrent(asked);
    return decision;
  }

  /** Asks the script for the next bet and turns the answer into a plan. */
  async function prepare(asked: Run, after: ScriptDecision): Promise<CodePlan | StopPlan | null> {
    if (asked.phase !== 'running') return null;
    const before = readDecision(await ask(asked, 'beforeBet', [makeContext()]), 'beforeBet');
    if (asked.phase !== 'running') return STOP_PLAN;
    const decision = mergeDecisions(game, before, after);
    if (before.stop || after.stop) {
      requestStop({ manual: asked.client!.compatibility });
      return STOP_PLAN;
    }
    const plan = planFor(asked, decision);
    asked.decided = plan;
    asked.hasCandidate = true;
    asked.baseBet ??= plan.amount;
    await onPlan(plan);
    assertCurrent(asked);
    return plan;
  }

  /** Makes a plan at the current rates. What the decision leaves out comes from the previous plan. */
  function planFor(asked: Run, decision: ScriptDecision, previous = asked.decided): CodePlan {
    const { currency } = asked;
    asked.plan = buildPlan(decision, { game, previous, money: getMoneyContext(), currency });
    asked.currency = asked.plan.quote.currency;
    return asked.plan;
  }

  function end(asked: Run): void {
    asked.phase = 'stopped';
    onStop({ finished: true });
    if (dryRun || asked.heardOfStop || !asked.client) return;
    asked.heardOfStop = true;
    inTurn(() => ask(asked, 'stopped', [asked.stopReason, makeContext()])).catch((error) => {
      const { code, message, line } = readFault(error);
      // This error is only shown in the console, so the message must name the line.
      const told = { message: line ? `Line ${line}: ${message}` : message, line };
      if (code !== 'stale-run' && code !== RUNTIME_CLOSED) tell(error, told);
    });
  }

  function isOpen({ submissions, round }: Run): boolean {
    return submissions.size > 0 || round?.active === true;
  }

  function endWhenDone(asked: Run): void {
    if (asked.phase === 'stopping' && !isOpen(asked)) end(asked);
  }

  function requestStop({ manual = false, error = null }: Partial<StopReason> = { manual: true }): void {
    if (run.phase !== 'running' && run.phase !== 'starting') return;
    run.stopReason = { manual, error };
    run.hasCandidate = false;
    if (!isOpen(run)) return end(run);
    run.phase = 'stopping';
    onStop({ finished: false });
  }

  function fail(error: unknown): void {
    const told = readFault(error);
    // Results may still come after the script has failed. The player already knows why it failed.
    if (run.error && told.code === RUNTIME_CLOSED) return;
    run.error = told;
    run.stopReason = { manual: false, error: told.message };
    requestStop(run.stopReason);
    tell(error, told);
  }

  /** Logs what the script wrote before it failed, and then the error. */
  function tell(error: unknown, { message, line }: Pick<RunError, 'message' | 'line'>): void {
    for (const entry of recordsOf(fieldsOf(error).logs).slice(0, MAX_LOGS)) onLog(entry);
    onLog({ level: 'error', args: [message], line });
  }

  function dispose(): void {
    generation += 1;
    run.phase = 'idle';
    run.client?.dispose();
    run = new Run();
  }

  async function start(source: string): Promise<CodePlan | StopPlan | null> {
    if (!source.trim() || countBytes(source) > MAX_SCRIPT_BYTES) {
      throw new ScriptError('source-size', `Script must contain 1–${MAX_SCRIPT_BYTES} UTF-8 bytes.`);
    }
    dispose();
    const asked = run;
    asked.phase = 'starting';
    asked.currency = readPage().currency;
    try {
      const client = await runtimeFactory(source, makeContext());
      if (asked !== run || asked.phase !== 'starting') {
        client.dispose();
        assertCurrent(asked);
        return STOP_PLAN;
      }
      asked.client = client;
      asked.phase = 'running';
      return await inTurn(() => prepare(asked, {}));
    } catch (error) {
      if (asked === run) fail(error);
      throw error;
    }
  }

  /** Counts a settled bet and gives it to the script. */
  async function recordStep(asked: Run, ...[result, meta]: Parameters<ScriptSession['record']>) {
    const { client, phase } = asked;
    const isExpected = client && (phase === 'running' || phase === 'stopping');
    if (!isExpected || result.active !== false || !isId(result.id)) return false;
    if (asked.seen.has(result.id)) {
      release(asked, meta?.submissionId);
      return false;
    }
    const bet = judge(result, game, asked.currency);
    asked.seen.set(bet.id, true);
    asked.lastBet = bet;
    asked.round = null;
    asked.submissions.delete(meta?.submissionId ?? '');
    readPage();
    asked.tally.count(bet, asked.usdRate);
    try {
      if (phase === 'running' || client.compatibility) await hearOf(asked, bet, phase);
    } finally {
      endWhenDone(asked);
    }
    return true;
  }

  async function hearOf(asked: Run, bet: LastBet, phaseBefore: Phase): Promise<void> {
    const answer = await ask(asked, 'afterBet', [makeContext(), bet]);
    if (phaseBefore !== 'running' || asked.phase !== 'running') return;
    const decision = readDecision(answer, 'afterBet');
    if (decision.stop) return requestStop({ manual: asked.client!.compatibility });
    const isLatestWaiting = asked.hasCandidate && asked.plan === asked.decided;
    if (isLatestWaiting && Object.keys(decision).length > 0) {
      asked.decided = planFor(asked, decision);
      await onPlan(asked.decided);
      assertCurrent(asked);
    } else {
      asked.pending = mergeDecisions(game, asked.pending, decision);
    }
  }

  function release(asked: Run, submissionId = ''): void {
    asked.submissions.delete(submissionId);
    endWhenDone(asked);
  }

  async function actionStep(asked: Run, round: ScriptRound, fallback: RoundAction): Promise<RoundAction> {
    if (!asked.client || (asked.phase !== 'running' && asked.phase !== 'stopping')) return fallback;
    asked.round = round;
    if (asked.phase !== 'running') return fallback;
    const answer = await ask(asked, 'decideAction', [makeContext()]);
    if (asked.phase !== 'running') return fallback;
    return readRoundAction(answer, game, round) ?? fallback;
  }

  /** Gives the waiting plan to new bets. Each plan can be taken once. */
  function take(ids: readonly string[]): CodePlan {
    const isNew = ids.every((id) => isId(id) && !run.submissions.has(id)) && new Set(ids).size === ids.length;
    if (!isNew || ids.length === 0 || ids.length > MAX_BATCH) {
      throw new ScriptError('invalid-submission', 'Each bet needs an id of its own.');
    }
    const { plan } = run;
    const placements = game === 'slide' ? (plan?.settings.bets as readonly unknown[] | undefined)?.length : 1;
    if (run.phase !== 'running' || !run.hasCandidate || !plan || placements !== ids.length) {
      const what = game === 'slide' ? 'Slide batch' : 'bet';
      throw new ScriptError('no-candidate', `No prepared ${what} is available.`);
    }
    for (const id of ids) run.submissions.set(id, plan);
    run.hasCandidate = false;
    run.tally.submitted += ids.length;
    return plan;
  }

  return {
    start,
    prepareCandidate: () =>
      inTurn(async (asked) => {
        if (asked.phase !== 'running') return STOP_PLAN;
        if (asked.hasCandidate) return asked.plan;
        const returned = asked.returned.shift();
        if (returned) {
          const plan = planFor(asked, {}, returned);
          asked.hasCandidate = true;
          return plan;
        }
        const { pending } = asked;
        asked.pending = {};
        return prepare(asked, pending);
      }),
    hasCandidate: () => run.hasCandidate,
    submit: (id) => take([id]),
    submitBatch: take,
    releaseSubmission(id) {
      const plan = run.submissions.get(id);
      // All bets of a batch share one plan.
      if (plan && !run.returned.includes(plan)) run.returned.push(plan);
      release(run, id);
    },
    record: (result, meta) => inTurn((asked) => recordStep(asked, result, meta)),
    action: (round, fallback) => inTurn((asked) => actionStep(asked, round, fallback)),
    setRound(round) {
      run.round = round;
    },
    requestStop,
    giveUp: () => {
      if (run.phase === 'stopping') end(run);
    },
    fail,
    dispose,
    getPlan: () => run.plan,
    getContext: makeContext,
    getStatus: () => ({
      phase: run.phase,
      error: run.error,
      generation,
      run: run.tally.read(run.submissions.size),
      active: run.round?.active === true,
    }),
    whenIdle: () => lastStep.then(() => {}),
    isRunning: () => run.phase === 'running',
    isFinishing: () => run.phase === 'stopping',
  };
}

function isId(id: unknown): id is string {
  return typeof id === 'string' && id.length > 0 && id.length <= 200;
}
