import { messageOf } from '../../common/errors.ts';
import { isRecord } from '../../common/json.ts';
import type { PageMessages } from '../../common/messages.ts';
import {
  EMPTY_SNAPSHOT,
  type SeedBinding,
  type SeedCommand,
  type SeedLeaseTicket,
  type SeedReply,
  type SeedReservation,
  type SeedSnapshot,
} from '../../common/seeds.ts';

/** Gives the page access to the seed state of its account, which the main process manages. */
export interface SeedState {
  bind(params: { readonly apiUrl?: string; readonly accessToken?: string }): Promise<SeedSnapshot>;
  get(): SeedSnapshot;
  /** Called before a bet is sent. Waits until the seed may be used. */
  reserve(request: SeedReservation): Promise<SeedLeaseTicket>;
  /** Called when the bet will not be sent after all. */
  release(ticket: SeedLeaseTicket): Promise<void>;
  /** Gives the account a new client seed when none of its bets is open. */
  reset(): Promise<SeedSnapshot>;
  subscribe(listener: (snapshot: SeedSnapshot) => void): () => void;
  dispose(): void;
}

export function createSeedState(messages: PageMessages, newId: () => string): SeedState {
  let snapshot = EMPTY_SNAPSHOT;
  let binding: SeedBinding | null = null;
  let bound: Promise<SeedSnapshot> | null = null;
  /** Grows with each binding, so that late answers to an older one can be recognised. */
  let generation = 0;
  let isDisposed = false;
  const listeners = new Set<(snapshot: SeedSnapshot) => void>();

  const stopListening = messages.listen('vorn-seed-state-update', (update) => {
    if (binding && update.bindingId === binding.bindingId) show(update.snapshot);
  });

  function show(news: SeedSnapshot): void {
    snapshot = Object.freeze({ ...news });
    for (const listener of [...listeners]) {
      try {
        listener(snapshot);
      } catch {
        // The other listeners must still be called.
      }
    }
  }

  function assertAlive(): void {
    if (isDisposed) throw new Error('The seed client has ended.');
  }

  async function sendSeedRequest(command: SeedCommand): Promise<SeedReply> {
    assertAlive();
    return messages.request('vorn-seed-command', command);
  }

  async function callSeedService(command: SeedCommand, since = generation): Promise<SeedReply> {
    const reply = await sendSeedRequest(command).catch(async (error: unknown) => {
      const isForgotten = isRecord(error) && error.code === 'SEED_NOT_BOUND' && command.op !== 'bind';
      if (!isForgotten || !binding || since !== generation) throw error;
      await sendSeedRequest({ op: 'bind', params: binding });
      return sendSeedRequest(command);
    });
    if (since === generation && isRecord(reply) && command.op !== 'reserve') show(reply as SeedSnapshot);
    return reply;
  }

  /** Waits for the binding of the account. Fails if the binding has failed. */
  async function assertBound(): Promise<void> {
    assertAlive();
    if (!bound) throw new Error('Bind an account before using seed state.');
    await bound;
  }

  async function sendBinding(params: SeedBinding, since: number): Promise<SeedSnapshot> {
    try {
      return (await callSeedService({ op: 'bind', params }, since)) as SeedSnapshot;
    } catch (error) {
      const message = messageOf(error);
      if (since === generation) show({ ...snapshot, ready: false, error: message });
      throw error;
    }
  }

  return Object.freeze<SeedState>({
    async bind({ apiUrl = '', accessToken = '' }) {
      assertAlive();
      if (bound && binding?.apiUrl === apiUrl && binding.accessToken === accessToken) return bound;
      binding = { apiUrl, accessToken, bindingId: newId() };
      generation += 1;
      show(EMPTY_SNAPSHOT);
      bound = sendBinding(binding, generation);
      return bound;
    },

    get: () => snapshot,

    async reserve(request) {
      await assertBound();
      return (await callSeedService({ op: 'reserve', request })) as SeedLeaseTicket;
    },

    async release({ leaseId }) {
      await sendSeedRequest({ op: 'release', leaseId });
    },

    async reset() {
      await assertBound();
      return (await callSeedService({ op: 'reset' })) as SeedSnapshot;
    },

    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    dispose() {
      if (isDisposed) return;
      sendSeedRequest({ op: 'dispose' }).catch(() => {});
      isDisposed = true;
      generation += 1;
      stopListening();
      listeners.clear();
    },
  });
}
