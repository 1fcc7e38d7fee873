import { randomBytes } from 'node:crypto';
import { readBody } from '../../common/bet-request.ts';
import {
  type BridgeGraphqlRequest,
  type BridgeReply,
  COMPUTER_BUSY,
  neverLeft,
  REQUEST_NOT_SENT,
} from '../../common/bridge.ts';
import { type Clock, systemClock, wait } from '../../common/clock.ts';
import { fieldsOf, isRecord, textOf } from '../../common/json.ts';
import {
  SEED_HELD,
  type SeedHold,
  type SeedReply,
  type SeedReservation,
  type SeedSnapshot,
} from '../../common/seeds.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { type Hub, push } from '../hub.ts';
import { type AccountRecord, normalizeAuth } from './auth.ts';
import { type SeedCoordinator, type SeedExecuteRequest, VornSeedCoordinator } from './coordinator.ts';
import { SeedError } from './error.ts';
import { readOutcome, type SeedOutcome } from './outcome.ts';
import { refusalOf } from './seed-pair.ts';

export interface SeedStateHostOptions {
  readonly hub: Pick<Hub, 'answer'>;
  readonly execute: (request: BridgeGraphqlRequest) => Promise<BridgeReply>;
  readonly clock?: Clock;
}

export interface SeedStateHost {
  readonly service: SeedCoordinator;
  bindAuth(page: ShellWindow, account: AccountRecord): Promise<SeedSnapshot>;
  handle(page: ShellWindow, request: unknown): Promise<SeedReply>;
  /**
   * Sends a bet and keeps the seed of its account unchanged until the answer. Fails with `SEED_HELD`, without
   * sending the bet, if the seed is about to change.
   */
  hold(page: ShellWindow, seed: SeedHold, send: () => Promise<BridgeReply>): Promise<BridgeReply>;
  dispose(): void;
}

interface SeedPageBinding {
  readonly sender: ShellWindow;
  /** Changes when the account is combined with another one. */
  key: string;
  readonly bindingId: string | null;
  /** The last state that the window was told. */
  told?: SeedSnapshot;
  readonly stopWatching: () => void;
}

const OWNER_PREFIX = 'window:';
const MAX_REQUEST_BYTES = 12_288;
const NEWS_DELAY_MS = 50;
/** The delay for news about the number of open bets, which may change hundreds of times a second. */
const COUNTS_DELAY_MS = 1000;
const REST_MS = 250;
/** After these errors, the window may make a new bet. */
const HELD_BACK: Readonly<Record<string, string>> = {
  [SEED_HELD]: SEED_HELD,
  SEED_PENDING_LIMIT: COMPUTER_BUSY,
};

export function installSeedStateHost({
  hub,
  execute,
  clock = systemClock,
}: SeedStateHostOptions): SeedStateHost {
  const pages = new Map<string, SeedPageBinding>();
  const changedAccounts = new Set<string>();
  let pushAt = Number.POSITIVE_INFINITY;
  let cancelPush = () => {};
  const ownerKey = (page: ShellWindow) => `${OWNER_PREFIX}${page.id}`;

  const service = VornSeedCoordinator.create({
    execute: (request) => runSeedRequest(execute, request),
    randomBytes,
    clock,
    onChange(accountKey, { resetPending, error }) {
      changedAccounts.add(accountKey);
      const isNews = [...pages.values()].some(
        ({ key, told }) =>
          key === accountKey && (told?.resetPending !== resetPending || told.error !== error),
      );
      pushIn(isNews ? NEWS_DELAY_MS : COUNTS_DELAY_MS);
    },
    onOwnerKeyChanged(owner, accountKey) {
      const page = pages.get(owner);
      if (page) page.key = accountKey;
    },
  });

  function pushIn(ms: number): void {
    const time = clock.now() + ms;
    if (time >= pushAt) return;
    cancelPush();
    pushAt = time;
    cancelPush = clock.after(ms, pushChanges);
  }

  function pushChanges(): void {
    pushAt = Number.POSITIVE_INFINITY;
    for (const [owner, page] of pages) {
      if (!changedAccounts.has(page.key)) continue;
      page.told = service.get(owner);
      push(page.sender, 'vorn-seed-state-update', { snapshot: page.told, bindingId: page.bindingId });
    }
    changedAccounts.clear();
  }

  async function bindAuth(page: ShellWindow, account: AccountRecord): Promise<SeedSnapshot> {
    const auth = normalizeAuth(account);
    if (page.isClosed) throw new SeedError('The window has closed.');
    const owner = ownerKey(page);
    const stopWatching = pages.get(owner)?.stopWatching ?? watch(page, () => forget(owner));
    pages.set(owner, { sender: page, key: auth.accountKey, bindingId: auth.bindingId, stopWatching });
    return service.bind(owner, auth);
  }

  /** Calls `leave` when the page closes or crashes. Returns a function that stops this. */
  function watch(page: ShellWindow, leave: () => Promise<void>): () => void {
    const ears = [page.closed, page.crashed].map((gone) => gone.listen(() => void leave().catch(() => {})));
    return () => {
      for (const stop of ears) stop();
    };
  }

  function forget(owner: string): Promise<void> {
    pages.get(owner)?.stopWatching();
    pages.delete(owner);
    return service.detach(owner);
  }

  async function handle(page: ShellWindow, request: unknown): Promise<SeedReply> {
    if (!isRecord(request) || Buffer.byteLength(JSON.stringify(request)) > MAX_REQUEST_BYTES) {
      throw new SeedError('Invalid seed request.');
    }
    if (request.op === 'bind') return bindAuth(page, fieldsOf(request.params));
    const owner = ownerKey(page);
    if (request.op === 'dispose') {
      await forget(owner);
      return null;
    }
    if (!pages.has(owner)) throw new Error('Bind an account before using seed state.');

    switch (request.op) {
      case 'get':
        return service.get(owner);
      case 'reserve': {
        const { requestId, game } = fieldsOf(request.request);
        return service.reserve(owner, { requestId: textOf(requestId), game: textOf(game) });
      }
      case 'release':
        await service.fail(owner, textOf(request.leaseId), 'not sent');
        return null;
      case 'reset':
        return service.reset(owner);
      default:
        throw new SeedError('Unknown seed request.');
    }
  }

  async function hold(
    page: ShellWindow,
    { requestId, game, goesOn }: SeedHold,
    send: () => Promise<BridgeReply>,
  ): Promise<BridgeReply> {
    const owner = ownerKey(page);
    const leaseId = goesOn ? null : await takeLease(owner, { requestId, game });
    // Not awaited, so that the window gets its answer at once.
    const end = (outcome: SeedOutcome) => void tellEnd(outcome).catch(() => {});
    const tellEnd = async (outcome: SeedOutcome) => {
      if (typeof outcome === 'object') await service.complete(owner, leaseId, outcome);
      else if (leaseId !== null) await service.fail(owner, leaseId, outcome);
      // After a refused or unsent step, the bet is still open.
      else if (outcome === 'uncertain') await service.loseSight(owner, game);
    };
    try {
      const reply = await send();
      end(readOutcome(reply, game));
      return reply;
    } catch (error) {
      end(neverLeft(error) ? 'not sent' : 'uncertain');
      throw error;
    }
  }

  async function takeLease(owner: string, request: SeedReservation): Promise<string> {
    try {
      // A new window may not have named its account yet.
      if (!pages.has(owner)) throw new SeedError('The account of the bet is not known yet.', SEED_HELD);
      return (await service.hold(owner, request)).leaseId;
    } catch (error) {
      const code = HELD_BACK[(error as SeedError).code];
      // Without this pause, the window would try again at once, over and over.
      if (code) await wait(REST_MS, clock);
      throw Object.assign(error as Error, { code: code ?? REQUEST_NOT_SENT });
    }
  }

  hub.answer('vorn-seed-command', (request, page) => handle(page, request));
  return { service, bindAuth, handle, hold, dispose: () => service.dispose() };
}

async function runSeedRequest(
  execute: SeedStateHostOptions['execute'],
  { auth, operation, query, variables }: SeedExecuteRequest,
): Promise<unknown> {
  const reply = await execute({
    apiUrl: auth.apiUrl,
    accessToken: auth.accessToken,
    timeoutMs: operation === 'RotateSeedPair' ? 30_000 : 10_000,
    requestBody: { operationName: operation, query, variables },
  });
  if (reply.ok) return reply.body;
  const { status, body } = reply;
  throw new SeedError(
    `The casino answered the seed request with ${status}.`,
    refusalOf(readBody(body), status),
  );
}
