import type { ScriptLog } from '../../common/scripts/records.ts';
import type { ChatAnswer } from '../casino/chat.ts';
import { CHAT_ROOMS, type ChatRoom } from '../casino/chat-rooms.ts';

const MAX_WAITING = 32;

export interface PostsOptions {
  /** Returns the public number of a settled bet. Fails if the number doesn't come. */
  readonly labelOf: (betId: string) => Promise<string>;
  readonly isCompleted: (betId: string) => boolean;
  readonly say: (room: string, message: string) => Promise<ChatAnswer>;
  readonly log: (entry: ScriptLog) => void;
}

/** Posts the public numbers of bets in the chat, one after another, and each bet only once in a room. */
export class BetIdPosts {
  readonly #options: PostsOptions;
  /** The posts that are in the chat, or may be. A refused post can be tried again. */
  readonly #posted = new Set<string>();
  readonly #waiting = new Set<string>();
  #last: Promise<void> = Promise.resolve();

  constructor(options: PostsOptions) {
    this.#options = options;
  }

  post(betId: unknown, channel: unknown): void {
    const { isCompleted, log } = this.#options;
    const fail = (why: string) => log({ level: 'error', args: [why] });
    const room = CHAT_ROOMS.find(({ label }) => label.toLowerCase() === String(channel).toLowerCase());
    if (typeof betId !== 'string' || !isCompleted(betId) || !room?.id) {
      return fail(`Nothing was posted: the bet or the chat room "${channel}" is not known.`);
    }
    const key = `${betId}:${room.id}`;
    if (this.#posted.has(key) || this.#waiting.has(key)) return;
    if (this.#waiting.size === MAX_WAITING) return fail('Too many bet IDs are waiting to be posted.');
    this.#waiting.add(key);
    this.#last = this.#last
      .then(() => this.#say(betId, room, key))
      .catch((error: Error) => fail(`Bet ID post failed: ${error.message}`))
      .finally(() => this.#waiting.delete(key));
  }

  async #say(betId: string, room: ChatRoom, key: string): Promise<void> {
    const { labelOf, say, log } = this.#options;
    const label = await labelOf(betId);
    const { fate, why } = await say(room.id, label);
    if (fate === 'answered' || fate === 'uncertain') this.#posted.add(key);
    if (fate !== 'answered') throw new Error(why);
    log({ level: 'info', args: [`Posted ${label} to ${room.label}.`] });
  }
}
