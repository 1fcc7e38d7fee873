/*
 * Puts the challenges together: one feed of channel messages goes to the windows through the hub,
 * and the host that runs challenges gets a way to ask whether a player's bets are settled.
 */
import { systemClock } from '../../common/clock.ts';
import type { GameParams } from '../../common/session.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { CasinoBridge } from '../bridge/bridge.ts';
import type { Hub } from '../hub.ts';
import { QUERY, userData } from '../seeds/seed-pair.ts';
import type { Settings } from '../settings.ts';
import type { Windows } from '../windows.ts';
import { installChallengesFeed } from './feed.ts';
import { createPageFeed } from './page-feed.ts';
import { installChallengesHost } from './run-host.ts';
import { connectCentralStream } from './stream-connection.ts';
import { createStreamFeed } from './stream-feed.ts';

export interface ChallengesOptions {
  readonly hub: Hub;
  readonly windows: Windows;
  readonly settings: Settings['challenges'];
  readonly bridge: Pick<CasinoBridge, 'executeGraphQL'>;
  readonly openGame: (params: GameParams) => ShellWindow;
}

export function installChallenges({ hub, windows, settings, bridge, openGame }: ChallengesOptions): void {
  const { channel, channelPage, streamUrl } = settings;
  const { fetch } = globalThis;
  const clock = systemClock;
  // An empty `streamUrl` counts as none, and the channel's public page is read instead. Both feeds
  // have the same interface, so the code below doesn't depend on the choice.
  const feed = streamUrl
    ? createStreamFeed({ channel, clock, connect: connectCentralStream(fetch, streamUrl, clock) })
    : createPageFeed({ channel, channelPage, fetch, clock });
  installChallengesFeed(hub, feed);

  installChallengesHost({
    hub,
    windows,
    channel,
    openGame,
    // A reply that is not ok gives false, so a failed query counts as unsettled. With a good
    // reply, one active bet is enough for false.
    async isSettled({ apiUrl, accessToken }) {
      const requestBody = { operationName: 'UserSeedPair', query: QUERY, variables: {} };
      const reply = await bridge.executeGraphQL({ apiUrl, accessToken, timeoutMs: 10_000, requestBody });
      return reply.ok && userData(reply.body, 'UserSeedPair').activeBets.size === 0;
    },
  });
}
