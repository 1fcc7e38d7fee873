import { type GameId, getGame } from '../../common/games.ts';
import { isRecord } from '../../common/json.ts';
import { isRefused, REFUSED } from '../../common/refusals.ts';
import { findResponse, hasSpinsLeft, isBetId, parseSettled } from '../../common/replies.ts';
import type { SeedBetInfo, SeedFailureInfo } from '../../common/seeds.ts';
import { readBetRequest, readBody } from '../../common/statistics/bet-request.ts';
import type { StakeRequestInit } from '../casino/request-hooks.ts';
import type { SeedState } from './state.ts';

/** A bet request that may leave as long as its run goes on. */
export interface SeedTicket {
  readonly requestId: string;
  readonly game: GameId;
  readonly runGeneration: number;
  readonly leaseId: string | null;
}

interface SeedRun {
  readonly generation: number;
  /** Unset before the first run: the game's requests may leave. */
  readonly accepting?: boolean;
}

export interface ReplyMeta {
  readonly token?: unknown;
  readonly ok?: boolean;
  readonly status?: number;
  readonly game?: string;
}

export interface SeedActivity {
  beginRun(gameId: string): { readonly game: GameId; readonly generation: number } | null;
  endRun(gameId: string): void;
  canDispatch(ticket: unknown): boolean;
  beforeRequest(url: string, init: StakeRequestInit): Promise<SeedTicket | null>;
  observe(body: unknown, meta?: ReplyMeta): Promise<boolean>;
  onFailure(ticket: unknown, error?: unknown, info?: SeedFailureInfo): Promise<boolean>;
}

/**
 * Takes a lease on the account's seed before a bet leaves, and gives it back once the reply tells how the bet
 * stands. `seeds` gives the page's seed state, if it has one.
 */
export function createSeedActivity(seeds: () => SeedState | undefined, newId: () => string): SeedActivity {
  const seedRuns = new Map<GameId, SeedRun>();
  /** Whether the outcome of a ticket's request has been told. */
  const isFinished = new WeakMap<object, boolean>();

  const isTicket = (token: unknown): token is SeedTicket => isRecord(token) && isFinished.has(token);

  function mayLeave({ game, runGeneration }: Pick<SeedTicket, 'game' | 'runGeneration'>): boolean {
    const run = seedRuns.get(game);
    return run !== undefined && run.generation === runGeneration && run.accepting !== false;
  }

  async function onFailure(ticket: unknown, _error?: unknown, info: SeedFailureInfo = {}): Promise<boolean> {
    if (!isTicket(ticket) || isFinished.get(ticket)) return false;
    isFinished.set(ticket, true);
    const { sent = true, definiteRejection = false } = info;
    if (ticket.leaseId !== null) {
      await seeds()
        ?.fail(ticket.leaseId, { sent, definiteRejection })
        .catch(() => {});
    }
    return true;
  }

  return Object.freeze<SeedActivity>({
    beginRun(gameId) {
      const game = getGame(gameId)?.id;
      if (!game) return null;
      const generation = (seedRuns.get(game)?.generation ?? 0) + 1;
      seedRuns.set(game, { generation, accepting: true });
      return Object.freeze({ game, generation });
    },

    endRun(gameId) {
      const game = getGame(gameId)?.id;
      if (game) seedRuns.set(game, { generation: seedRuns.get(game)?.generation ?? 0, accepting: false });
    },

    canDispatch: (ticket) => !isTicket(ticket) || mayLeave(ticket),

    async beforeRequest(url, init) {
      const game = classifySeedRequest(url, init);
      if (!game) return null;
      if (init.signal?.aborted) throw aborted('The bet was called off.');
      const run = seedRuns.get(game) ?? { generation: 0 };
      seedRuns.set(game, run);
      const request = { requestId: newId(), game, runGeneration: run.generation };
      if (!mayLeave(request)) throw aborted('The run has ended.');

      const lease = await seeds()?.reserve({ requestId: request.requestId, game });
      const ticket = Object.freeze({ ...request, leaseId: lease?.leaseId ?? null });
      isFinished.set(ticket, false);
      if (init.signal?.aborted || !mayLeave(ticket)) {
        const error = aborted('The operation was aborted.');
        await onFailure(ticket, error, { sent: false });
        throw error;
      }
      return ticket;
    },

    async observe(body, { token, ok, status, game } = {}) {
      const ticket = isTicket(token) ? token : null;
      if (ticket && isFinished.get(ticket)) return false;
      if (ok === false || (status !== undefined && (status < 200 || status > 299))) {
        await onFailure(ticket, null, { definiteRejection: isRefused(undefined, status, REFUSED.seeds) });
        return false;
      }
      const reply = readBody(body);
      const bet = readBet(reply, ticket?.game ?? game);
      if (!bet) {
        await onFailure(ticket, null, { definiteRejection: isRefused(reply, null, REFUSED.seeds) });
        return false;
      }
      if (ticket) isFinished.set(ticket, true);
      await seeds()
        ?.complete(ticket?.leaseId ?? null, bet)
        .catch(() => {});
      return true;
    },

    onFailure,
  });
}

/**
 * The game in which a request opens a bet. A request that goes on with an open bet shares its lease, and the
 * rounds that the casino plays for everybody don't draw on the player's seed.
 */
function classifySeedRequest(url: string, init: StakeRequestInit): GameId | null {
  const request = readBetRequest({ apiUrl: url, options: init });
  if (!request || request.game.course === 'live' || /^(next|cashout)$/.test(request.operation)) return null;
  return request.game.id;
}

function readBet(reply: unknown, expectedGame: string | undefined): SeedBetInfo | null {
  const found = findResponse(reply, { game: expectedGame });
  if (!found || !isBetId(found.bet.id)) return null;
  const { bet, game } = found;
  const owesSpins = game === 'samurai' && hasSpinsLeft(bet);
  const settled = !owesSpins && (bet.active === false || parseSettled(reply, { game }) !== null);
  const active = bet.active === true || owesSpins;
  return { id: bet.id as string, settled, ...((active || settled) && { active }) };
}

function aborted(message: string): Error {
  return new DOMException(message, 'AbortError');
}
