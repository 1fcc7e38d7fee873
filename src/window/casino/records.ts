// The casino's chat and results in records, for scripts on a page of their own. Our windows read the replies themselves.
import { CHAT_ROOMS } from './chat-rooms.ts';

/** One of the casino's public chat rooms. */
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

/** A rain: somebody shares an amount among the players of a room. */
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
