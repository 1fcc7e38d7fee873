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

/** Follows the casino requests of the windows, for the live statistics. */
export interface RequestObserver<T> {
  /** Returns a ticket if the request is a bet that counts. */
  capture(request: WindowRequest, from: ShellWindow): T | null;
  observe(ticket: T, body: string, reply: ReplyFate): void;
}

export interface WindowRequestsOptions<T> {
  readonly hub: Pick<Hub, 'answer'>;
  readonly bridge: Pick<CasinoBridge, 'runCasinoRequest' | 'executeGraphQL'>;
  readonly stats: RequestObserver<T>;
  /** Keeps the seed of each bet unchanged until its answer. */
  readonly seeds: Pick<SeedStateHost, 'hold'>;
}

/** Sends the casino requests of the windows, holds the seeds for them and counts the bets. */
export function answerWindowRequests<T>({ hub, bridge, stats, seeds }: WindowRequestsOptions<T>): void {
  const count = async (
    from: ShellWindow,
    request: WindowRequest,
    send: () => Promise<BridgeReply>,
  ): Promise<BridgeReply> => {
    // The statistics work later, so that neither the bet nor its answer waits for them.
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

/** An error in the statistics must not affect a bet. */
async function later<T>(act: () => T): Promise<T | undefined> {
  await nextTurn();
  try {
    return act();
  } catch (error) {
    console.error('[VORN STATS]', error);
    return undefined;
  }
}
