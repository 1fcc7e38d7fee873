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

/** How the challenge stands, and what the feed knows beside it. */
export interface MonitorState extends VerifiedChallengeState {
  /** The first answer is still to come. */
  readonly isLoading: boolean;
  readonly history: ChallengeFeedSnapshot['history'];
  readonly historyStatus: ChallengeFeedSnapshot['historyStatus'];
}

/** As much of it as other windows need. */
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
  /** Hears of what the feed learns without being asked; gives the function that ends it. */
  readonly subscribe: (listener: (snapshot: ChallengeFeedSnapshot) => void) => () => void;
  /** Called when something has changed, and once a second: a countdown goes on by itself. */
  readonly onChange: (state: MonitorState) => void;
  readonly clock?: Clock;
}

export interface ChallengeMonitor {
  getState(): MonitorState;
  /** Everything that a game window needs for the game that is on; null when it isn't on, or not for sure. */
  prepare(index: number): ChallengePlan | null;
  close(): void;
}

/** The monitor of a window of ours: the main process reads the channel for all of them. */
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

/** Keeps the home window's view of the challenge up to date. */
export function createMonitor(options: MonitorOptions): ChallengeMonitor {
  const { channel, request, subscribe, onChange, clock = systemClock } = options;
  let latest: Pick<ChallengeFeedSnapshot, 'history' | 'historyStatus'> = { history: [], historyStatus: null };
  let messages: readonly ChallengeMessage[] = [];
  let updatedAt: string | null = null;
  let error: string | null = null;
  let failures = 0;
  /** The time of the last failure that the feed has told: it keeps its answers for a while. */
  let failedAt: string | null = '';
  /** Grows with every snapshot that comes by itself: an answer that was asked for before is older. */
  let pushes = 0;
  let isClosed = false;
  let cancelNext = () => {};

  let derived = { state: derive([], channel, clock.now()), from: messages, second: -1 };

  /** Reading all messages takes a while, and the clock's seconds are all that else can change it. */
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

  /** False: the feed has nothing that can be relied on. */
  function accept(snapshot: ChallengeFeedSnapshot): boolean {
    if (snapshot.channel !== channel) return false;
    latest = { history: snapshot.history, historyStatus: snapshot.historyStatus };
    const verifiedAt = snapshot.verifiedAtLocal;
    if (snapshot.error || !isWithin(verifiedAt, FRESH_MS, clock.now())) {
      error = snapshot.error ? UNAVAILABLE : STALE;
      return false;
    }
    // One from the future is of a clock that was set back since.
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
    prepare(index) {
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
