import type { ChallengeFeedSnapshot } from '../../common/challenges/feed.ts';
import type { Signal } from '../../common/signal.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { type Hub, push } from '../hub.ts';

/** The channel could not be read. The pages get the code, for example "timeout". */
export class FeedError extends Error {
  constructor(readonly code: string) {
    super(code);
  }
}

/** The source of the channel's messages. */
export interface ChallengeFeed {
  get(): Promise<ChallengeFeedSnapshot>;
  /** Reports changes without being asked. */
  readonly changed: Signal<ChallengeFeedSnapshot>;
  /** Called when no window needs the feed. The next `get` starts it again. */
  rest(): void;
}

/** Answers the home windows. They also get all changes, until they close or release the feed. */
export function installChallengesFeed(hub: Pick<Hub, 'answer' | 'hear'>, feed: ChallengeFeed): void {
  const subscribers = new Map<ShellWindow, () => void>();
  const release = (window: ShellWindow) => {
    subscribers.get(window)?.();
    if (subscribers.delete(window) && subscribers.size === 0) feed.rest();
  };
  hub.answer('originals-challenges:get', (_, window) => {
    if (!subscribers.has(window))
      subscribers.set(
        window,
        window.closed.listen(() => release(window)),
      );
    return feed.get();
  });
  hub.hear('originals-challenges:release', (_, window) => release(window));
  feed.changed.listen((snapshot) => {
    for (const window of subscribers.keys()) push(window, 'originals-challenges:update', snapshot);
  });
}
