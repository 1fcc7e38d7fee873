import type { Game } from '../../common/games.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { HouseBet, HouseBets } from '../casino/house-bets.ts';
import { publicBetLabel } from '../games/kit/loops/house-bets.ts';
import { isPublicLabel } from '../panels/rh-rules.ts';

const MAX_WAITING = 128;

/** Finds the public numbers of bets, in the form that scripts use. */
export class PublicIds {
  readonly #houseBets: Pick<HouseBets, 'find' | 'wait'>;
  readonly #isRound: boolean;
  readonly #waiting = new Set<string>();

  constructor(game: Game, houseBets: Pick<HouseBets, 'find' | 'wait'>) {
    this.#houseBets = houseBets;
    this.#isRound = game.course === 'live';
  }

  find(betId: string): string | null {
    return this.#label(this.#houseBets.find(betId)) ?? (isPublicLabel(betId) ? betId : null);
  }

  async wait(betId: string): Promise<string> {
    const known = this.find(betId);
    if (known) return known;
    if (this.#waiting.size === MAX_WAITING && !this.#waiting.has(betId)) {
      const sentence = 'Too many bets are waiting for a public Bet ID. Stop and check the connection.';
      throw new ScriptError('no-public-id', sentence);
    }
    this.#waiting.add(betId);
    const label = this.#label(await this.#houseBets.wait(betId));
    this.#waiting.delete(betId);
    if (!label) throw new ScriptError('no-public-id', 'A bet ID did not arrive.');
    return label;
  }

  #label(bet: HouseBet | null | undefined): string | null {
    if (!bet) return null;
    return this.#isRound && /^house:\d+$/.test(bet.internalId) ? bet.internalId : publicBetLabel(bet);
  }
}
