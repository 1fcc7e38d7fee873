import type {
  ChallengeMessage,
  ChallengeState,
  VerifiedChallengeState,
} from '../../common/challenges/challenge.ts';
import { derive } from '../../common/challenges/derive.ts';
import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import type { ChallengePlan } from '../../common/challenges/run.ts';
import { FRESH_MS, getConfig, isWithin } from '../../common/challenges/target.ts';
import { type Clock, every, since, systemClock } from '../../common/clock.ts';

/** The current challenge, and the earlier ones that the feed knows. */
export interface MonitorState extends VerifiedChallengeState {
  /** The feed has not answered yet. */
  readonly isLoading: boolean;
  readonly history: ChallengeFeedSnapshot['history'];
  readonly historyStatus: ChallengeFeedSnapshot['historyStatus'];
}

/** Returns the part of the state that other windows need. */
export function withoutHistory({
  history,
  historyStatus,
  isLoading,
  ...state
}: MonitorState): VerifiedChallengeState {
  return state;
}

export interface MonitorOptions {
  readonly channel: string;
  readonly request: () => Promise<ChallengeFeedSnapshot>;
  /** Listens to snapshots that the feed sends by itself. Returns the function that stops this. */
  readonly subscribe: (listener: (snapshot: ChallengeFeedSnapshot) => void) => () => void;
  /** Called after each change, and once a second for the countdown. */
  readonly onChange: (state: MonitorState) => void;
  readonly clock?: Clock;
}

export interface ChallengeMonitor {
  getState(): MonitorState;
  /** Returns the plan for playing a game. Null: it is not certain that this game is active. */
  planFor(index: number): ChallengePlan | null;
  close(): void;
}

/** Creates a monitor for this window. The main process reads the channel for all windows. */
export function watchChannel(channel: string, onChange: MonitorOptions['onChange']): ChallengeMonitor {
  return createMonitor({
    channel,
    onChange,
    request: () => vornMessages.request('originals-challenges:get'),
    subscribe(listener) {
      const leave = vornMessages.listen('originals-challenges:update', listener);
      return () => {
        leave();
        vornMessages.notify('originals-challenges:release');
      };
    },
  });
}

const PERIOD_MS = 1000;
const LONGEST_BACK_OFF_MS = 60_000;
const UNAVAILABLE = 'Challenge updates are unavailable. New bets are paused until the connection recovers.';
const STALE = 'The last challenge update is too old. New bets are paused until a fresh one arrives.';

/** Asks the feed every second, and reads the state of the challenge from its messages. */
export function createMonitor(options: MonitorOptions): ChallengeMonitor {
  const { channel, request, subscribe, onChange, clock = systemClock } = options;
  let latest: Pick<ChallengeFeedSnapshot, 'history' | 'historyStatus'> = { history: [], historyStatus: null };
  let messages: readonly ChallengeMessage[] = [];
  let updatedAt: string | null = null;
  let error: string | null = null;
  let failures = 0;
  /** `fetchedAt` of the last failed answer. The feed repeats answers, but a failure counts only once. */
  let failedAt: string | null = '';
  /** Grows with each snapshot that the feed sends by itself. Answers to older requests are then outdated. */
  let pushes = 0;
  let isClosed = false;
  let cancelNext = () => {};

  let derived = { state: derive([], channel, clock.now()), from: messages, second: -1 };

  /** Reading all messages is slow, so the state is kept until the messages or the second have changed. */
  function deriveNow(): ChallengeState {
    const second = Math.floor(clock.now() / 1000);
    if (derived.from !== messages || derived.second !== second) {
      derived = { state: derive(messages, channel, clock.now()), from: messages, second };
    }
    return derived.state;
  }

  const getState = (): MonitorState => ({
    ...deriveNow(),
    ...latest,
    updatedAt,
    error,
    isLoading: updatedAt === null && error === null,
  });
  const tell = () => {
    if (!isClosed) onChange(getState());
  };

  /** Returns false if the snapshot is out of date or reports an error. */
  function accept(snapshot: ChallengeFeedSnapshot): boolean {
    if (snapshot.channel !== channel) return false;
    latest = { history: snapshot.history, historyStatus: snapshot.historyStatus };
    const verifiedAt = snapshot.verifiedAtLocal;
    if (snapshot.error || !isWithin(verifiedAt, FRESH_MS, clock.now())) {
      error = snapshot.error ? UNAVAILABLE : STALE;
      return false;
    }
    // An older snapshot changes nothing. But if `updatedAt` is in the future, the clock was set back, and the
    // snapshot is not older.
    if (isWithin(updatedAt, FRESH_MS, clock.now()) && verifiedAt! < updatedAt!) return true;
    if (JSON.stringify(snapshot.messages) !== JSON.stringify(messages)) ({ messages } = snapshot);
    updatedAt = verifiedAt;
    error = null;
    return true;
  }

  async function refresh(): Promise<void> {
    const startedAt = clock.now();
    const before = pushes;
    const snapshot = await request().catch(() => null);
    if (isClosed) return;
    const isGood = before !== pushes || (snapshot !== null && accept(snapshot));
    if (!isGood) error ??= UNAVAILABLE;
    const isKept = snapshot?.fetchedAt === failedAt;
    failedAt = isGood || !snapshot ? '' : snapshot.fetchedAt;
    failures = isGood ? 0 : isKept ? failures : failures + 1;
    const backOff = Math.min(LONGEST_BACK_OFF_MS, PERIOD_MS * 2 ** Math.min(6, failures - 1));
    const pause = Math.max(snapshot?.retryAfterMs ?? 0, backOff);
    const elapsed = since(startedAt, clock);
    cancelNext = clock.after(isGood ? Math.max(0, PERIOD_MS - elapsed) : pause, refresh);
    tell();
  }

  const unsubscribe = subscribe((snapshot) => {
    pushes += 1;
    accept(snapshot);
    tell();
  });
  const stopTicking = every(PERIOD_MS, tell, clock);
  void refresh();

  return {
    getState,
    planFor(index) {
      const state = getState();
      const { activeGame, sessionId, startMessageAt, phase } = state;
      const config = getConfig(activeGame);
      const isSure = state.error === null && isWithin(updatedAt, FRESH_MS, clock.now()) && phase === 'active';
      if (!isSure || !config?.minUSD || !activeGame || activeGame.index !== index) return null;
      if (!sessionId || !startMessageAt) return null;
      return {
        channel,
        sessionId,
        startMessageAt,
        preparedAt: new Date(clock.now()).toISOString(),
        gameId: config.game,
        game: activeGame,
        config,
        minUSD: config.minUSD,
        postBetIdChat: false,
        monitorState: withoutHistory(state),
      };
    },
    close() {
      isClosed = true;
      cancelNext();
      stopTicking();
      unsubscribe();
    },
  };
}
