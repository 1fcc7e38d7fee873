import type { Clock } from '../../common/clock.ts';
import type { Game } from '../../common/games.ts';
import { RecentMap } from '../../common/recent.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { Signal } from '../../common/signal.ts';
import type { HouseBet } from '../games/kit/desk.ts';
import { publicBetLabel } from '../games/kit/loops/house-bets.ts';
import { isPublicLabel } from '../panels/rh-rules.ts';

const MAX_KNOWN = 512;
const MAX_WAITING = 128;
const PATIENCE_MS = 15_000;

interface Waiting {
  readonly label: Promise<string>;
  readonly settle: (label: string | ScriptError) => void;
}

/** The public numbers of the latest bets, which the casino's live feed tells before or after their results. */
export class PublicIds {
  readonly #known = new RecentMap<string, string>(MAX_KNOWN);
  readonly #waiting = new Map<string, Waiting>();
  readonly #clock: Clock;

  constructor(game: Game, houseBets: Signal<HouseBet>, clock: Clock) {
    this.#clock = clock;
    houseBets.listen((bet) => {
      const isOwnLabel = game.course === 'live' && /^house:\d+$/.test(bet.internalId);
      const label = isOwnLabel ? bet.internalId : publicBetLabel(bet);
      if (!label) return;
      this.#known.set(bet.betId, label);
      this.#waiting.get(bet.betId)?.settle(label);
    });
  }

  find(betId: string): string | null {
    return this.#known.get(betId) ?? (isPublicLabel(betId) ? betId : null);
  }

  wait(betId: string): Promise<string> {
    const known = this.find(betId);
    if (known) return Promise.resolve(known);
    const before = this.#waiting.get(betId);
    if (before) return before.label;
    if (this.#waiting.size === MAX_WAITING) {
      const sentence = 'Too many bets are waiting for a public Bet ID. Stop and check the connection.';
      return Promise.reject(new ScriptError('no-public-id', sentence));
    }
    let settle: Waiting['settle'] = () => {};
    const label = new Promise<string>((resolve, reject) => {
      const giveUp = new ScriptError('no-public-id', 'The public number of a bet has not come.');
      const stopWaiting = this.#clock.after(PATIENCE_MS, () => settle(giveUp));
      settle = (told) => {
        stopWaiting();
        this.#waiting.delete(betId);
        if (typeof told === 'string') resolve(told);
        else reject(told);
      };
    });
    this.#waiting.set(betId, { label, settle });
    return label;
  }
}
