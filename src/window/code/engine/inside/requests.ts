/*
 * Queues the UI actions that a script requests, in call order, until `take` hands over the batch.
 * The specialised requests check their input first and then go through `ask`, so one limit covers
 * them all, and a request that throws adds nothing to the queue.
 */
import type { Json } from '../../../../common/json.ts';
import {
  type EffectType,
  MAX_EFFECTS,
  type ScriptContext,
  type ScriptEffect,
} from '../../../../common/scripts/records.ts';

const MAX_NOTIFICATION = 2048;
const NOTIFICATIONS = ['info', 'success', 'warning', 'error'];

/** Returns the name of a chat room as the page writes it. */
export function findChannel(name: unknown, { chatChannels }: ScriptContext): string {
  if (typeof name !== 'string') throw new Error('Channel must be a supported chat name.');
  const wanted = name.trim().toLowerCase();
  const found = chatChannels.find((channel) => channel.toLowerCase() === wanted);
  if (!found) throw new Error('Unknown chat channel. Use a name from the Code documentation.');
  return found;
}

/** Collects what a script wants from its window during one call. The window does it after the call. */
export class WindowRequests {
  #waiting: ScriptEffect[] = [];

  /**
   * Puts a new array in place instead of emptying the old one, so a batch that was handed out
   * doesn't change when later requests come in.
   */
  take(): readonly ScriptEffect[] {
    const taken = this.#waiting;
    this.#waiting = [];
    return taken;
  }

  ask(type: EffectType, ...args: Json[]): void {
    // Checked before the push: the request that fills the queue to MAX_EFFECTS still succeeds, and
    // the next one throws.
    if (this.#waiting.length === MAX_EFFECTS) {
      throw new Error(`A callback may request at most ${MAX_EFFECTS} UI actions.`);
    }
    this.#waiting.push({ type, args });
  }

  notify(message: unknown, kind: unknown = 'info'): void {
    if (!NOTIFICATIONS.includes(kind as string)) throw new Error('Unknown notification type.');
    this.ask('notification', String(message).slice(0, MAX_NOTIFICATION), kind as string);
  }

  resetSeed(context: ScriptContext, given: readonly unknown[]): void {
    if (given.length) {
      throw new Error('resetSeed() generates a random client seed and accepts no arguments.');
    }
    if (context.round?.active) {
      throw new Error('Finish the active hand before resetSeed(). Use it in bot.onBet or bot.onStop.');
    }
    // A repeated call before the next `take` is dropped silently, so it doesn't use up another of
    // the MAX_EFFECTS places.
    if (!this.#waiting.some(({ type }) => type === 'resetSeed')) this.ask('resetSeed');
  }

  postBetId(id: string | null, channel: unknown, context: ScriptContext): void {
    if (!id) throw new Error('postBetId requires a completed bet.');
    this.ask('postBetId', { id, channel: findChannel(channel, context) });
  }
}
