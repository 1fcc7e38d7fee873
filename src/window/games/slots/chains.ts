import { type Clock, wait } from '../../../common/clock.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { hasSpinsLeft } from '../../../common/replies.ts';
import { readFailure } from '../../casino/answer.ts';

const MAX_SAMURAI_CHAINS = 12;
const MAX_CHAIN_STEPS = 40;
/** If an answer takes longer than this, the next chain may begin beside this one. */
const PATIENCE_MS = 7000;
/** A refused free spin was not played, and the player still has it. So it is tried again. */
const MOST_TRIES = 5;
const REST_MS = 1000;

export interface SamuraiChain {
  /** The number of free spins that were played so far. */
  readonly spins: number;
  readonly isWaiting: boolean;
}

export interface ChainOptions {
  /** Plays the next free spin of a bet. */
  readonly next: (identifier: string) => Promise<Fields>;
  readonly clock: Clock;
  /** Called when a chain begins, goes on or ends. `bet`: the bet as it is now. Undefined at the end. */
  readonly changed: (open: readonly SamuraiChain[], bet?: Fields) => void;
}

/** Whether the bet has free spins left. */
export function isSamuraiBetOpen(bet: Fields): boolean {
  const isComplete = isRecord(bet.state) && /^complete$/i.test(String(bet.state.nextSpinType));
  return hasSpinsLeft(bet) || (bet.active === true && !isComplete);
}

/**
 * Returns a function that plays the free spins of a bet and returns the bet as it is at the end. The free
 * spins of one bet are a chain, and up to twelve chains go on at the same time. A chain ends early if nobody
 * knows whether a spin was played, so that no spin is requested twice.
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
