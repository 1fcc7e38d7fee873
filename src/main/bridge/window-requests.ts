import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  type BridgeFetchRequest,
  type BridgeGraphqlRequest,
  type BridgeReply,
  neverLeft,
} from '../../common/bridge.ts';
import type { ReplyFate } from '../../common/statistics/live-bets.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { Hub } from '../hub.ts';
import type { SeedStateHost } from '../seeds/host.ts';
import type { CasinoBridge } from './bridge.ts';

type WindowRequest = BridgeFetchRequest | BridgeGraphqlRequest;

/** Sees each casino request of a window and its reply: the live statistics. */
export interface RequestObserver<T> {
  /** A ticket when the request is a bet to be counted. */
  capture(request: WindowRequest, from: ShellWindow): T | null;
  observe(ticket: T, body: string, reply: ReplyFate): void;
}

export interface WindowRequestsOptions<T> {
  readonly hub: Pick<Hub, 'answer'>;
  readonly bridge: Pick<CasinoBridge, 'runCasinoRequest' | 'executeGraphQL'>;
  readonly stats: RequestObserver<T>;
  /** Keep the seed of a bet as it is until its reply. */
  readonly seeds: Pick<SeedStateHost, 'hold'>;
}

/** Carries the casino requests of the windows, each past all who must know of it. */
export function answerWindowRequests<T>({ hub, bridge, stats, seeds }: WindowRequestsOptions<T>): void {
  const count = async (
    from: ShellWindow,
    request: WindowRequest,
    send: () => Promise<BridgeReply>,
  ): Promise<BridgeReply> => {
    // The bet need not wait for it, nor its window: first the request leaves, and then the reply.
    const capture = later(() => stats.capture(request, from));
    const tell = async (body: string, reply: ReplyFate) => {
      const ticket = await capture;
      if (ticket) await later(() => stats.observe(ticket, body, reply));
    };
    try {
      const reply = await send();
      void tell(reply.body, reply);
      return reply;
    } catch (error) {
      if (!neverLeft(error)) void tell('', { ok: false, status: 0 });
      throw error;
    }
  };
  const carry = (from: ShellWindow, request: WindowRequest, send: () => Promise<BridgeReply>) => {
    const { seed } = request;
    return seed ? seeds.hold(from, seed, () => count(from, request, send)) : count(from, request, send);
  };

  hub.answer('stake-request', (request, from) =>
    carry(from, request, () => bridge.runCasinoRequest(request)),
  );
  hub.answer('stake-graphql-request', (request, from) =>
    carry(from, request, () => bridge.executeGraphQL(request)),
  );
}

/** The statistics are a bystander: their failure changes nothing for a bet. */
async function later<T>(act: () => T): Promise<T | undefined> {
  await nextTurn();
  try {
    return act();
  } catch (error) {
    console.error('[VORN STATS]', error);
    return undefined;
  }
}
