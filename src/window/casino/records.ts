// These classes are for scripts on pages of their own. Our windows don't use them.
import { CHAT_ROOMS } from './chat-rooms.ts';

export class ChatChannel {
  constructor(
    readonly label: string,
    readonly id: string,
  ) {}

  static list(): ChatChannel[] {
    return CHAT_ROOMS.map(({ label, sign, id }) => new ChatChannel(`${label} ${sign}`, id));
  }
}

export class ChatMessage {
  isRain = false;
  rainInfo: RainInfo | null = null;

  constructor(
    readonly id: string,
    readonly username: string,
    readonly text: string,
    readonly timestamp: Date | string = new Date(),
  ) {}
}

/** In a rain, a player shares an amount among others in the chat room. */
export class RainInfo {
  constructor(
    readonly amount = 0,
    readonly currency = '',
    readonly amountPerUser = 0,
    readonly userCount = 0,
    readonly sender = '',
    readonly receivers: readonly string[] = [],
    readonly usdAmount = 0,
    readonly usdPerUser = 0,
  ) {}
}

export class GameResult {
  constructor(
    readonly game: string,
    readonly amount: number,
    readonly payout: number,
    readonly multiplier: number,
    readonly currency: string,
    readonly betId = '',
    readonly isFeatureWin = false,
    readonly hasReachedTarget = false,
  ) {}
}
