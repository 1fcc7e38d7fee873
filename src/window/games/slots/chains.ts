import { type Clock, wait } from '../../../common/clock.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { hasSpinsLeft } from '../../../common/replies.ts';
import { readFailure } from '../../casino/answer.ts';

const MAX_SAMURAI_CHAINS = 12;
const MAX_CHAIN_STEPS = 40;
/** Who waits longer for the casino than this lets the next chain begin. */
const PATIENCE_MS = 7000;
/** After a refusal no spin was played, and the player still has it. */
const MOST_TRIES = 5;
const REST_MS = 1000;

export interface SamuraiChain {
  /** Free spins that have been played so far. */
  readonly spins: number;
  readonly isWaiting: boolean;
}

export interface ChainOptions {
  /** Asks the casino for the next free spin of a bet. */
  readonly next: (identifier: string) => Promise<Fields>;
  readonly clock: Clock;
  /** A chain has begun, gone on (then with the bet as it stands now) or ended. */
  readonly changed: (open: readonly SamuraiChain[], bet?: Fields) => void;
}

/** Whether the casino still owes spins of a bet. */
export function isSamuraiBetOpen(bet: Fields): boolean {
  const isComplete = isRecord(bet.state) && /^complete$/i.test(String(bet.state.nextSpinType));
  return hasSpinsLeft(bet) || (bet.active === true && !isComplete);
}

/**
 * Plays the free spins of open bets, one after the other in each bet, and twelve bets at a time. Gives the bet as it
 * stands in the end. A spin that may have been played is not asked for again: its bet ends with what is known.
 */
export function createChains({ next, clock, changed }: ChainOptions) {
  const open = new Set<{ spins: number; isWaiting: boolean }>();
  const samuraiChainQueue: (() => void)[] = [];
  let activeChains = 0;

  const samuraiRunChains = () => {
    while (activeChains < MAX_SAMURAI_CHAINS && samuraiChainQueue.length > 0) {
      activeChains += 1;
      samuraiChainQueue.shift()!();
    }
  };
  const takePlace = async () => {
    await new Promise<void>((begin) => {
      samuraiChainQueue.push(begin);
      samuraiRunChains();
    });
    let isTaken = true;
    return () => {
      if (!isTaken) return;
      isTaken = false;
      activeChains -= 1;
      samuraiRunChains();
    };
  };

  const askNext = async (identifier: string, tries = 1): Promise<Fields> => {
    let isForLater = false;
    try {
      return await next(identifier);
    } catch (error) {
      const failure = readFailure(error);
      isForLater = failure.isForLater;
      if (failure.fate === 'uncertain' || (tries === MOST_TRIES && !isForLater)) throw error;
    }
    await wait(REST_MS, clock);
    return askNext(identifier, isForLater ? tries : tries + 1);
  };

  return async (bet: Fields, identifier: string): Promise<Fields> => {
    const chain = { spins: 0, isWaiting: true };
    open.add(chain);
    changed([...open], bet);
    const givePlaceBack = await takePlace();
    chain.isWaiting = false;
    let last = bet;
    try {
      while (chain.spins < MAX_CHAIN_STEPS && isSamuraiBetOpen(last)) {
        const endPatience = clock.after(PATIENCE_MS, givePlaceBack);
        last = await askNext(identifier).finally(endPatience);
        chain.spins += 1;
        changed([...open], last);
      }
    } catch (error) {
      console.error('Samurai next chain failed:', error);
    } finally {
      givePlaceBack();
      open.delete(chain);
      changed([...open]);
    }
    return last;
  };
}
