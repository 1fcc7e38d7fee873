import { isRecord, textOf } from '../../common/json.ts';
import { isRefused, lacksLogin } from '../../common/refusals.ts';
import { SeedError } from './error.ts';

export type SeedOperation = 'UserSeedPair' | 'RotateSeedPair';

/** The player's seeds at the casino, and the open bets that keep them from changing. */
export interface SeedPair {
  readonly userId: string;
  readonly clientSeed: string;
  readonly serverSeedId: string;
  /** The casino's names of the games, by the ids of the bets. */
  readonly activeBets: ReadonlyMap<string, string>;
}

export const QUERY = `query UserSeedPair {
  user {
    id
    activeClientSeed { seed }
    activeServerSeed { id }
    activeCasinoBets { id game }
  }
}`;

export const ROTATE = `mutation RotateSeedPair($seed: String!) {
  rotateSeedPair(seed: $seed) {
    clientSeed {
      user {
        id
        activeClientSeed { seed }
        activeServerSeed { id }
      }
    }
  }
}`;

/** After an error with one of these codes, nothing has changed at the casino. */
export const REFUSED_BY_CASINO = 'SEED_REFUSED';
export const LOGIN_REJECTED = 'SEED_LOGIN_REJECTED';

const MAX_TEXT = 256;
const MAX_ACTIVE_BETS = 512;

export function isIdText(value: unknown): value is string {
  return typeof value === 'string' && value.length > 0 && value.length <= MAX_TEXT;
}

export function userData(answer: unknown, operation: SeedOperation): SeedPair {
  const reply = typeof answer === 'string' ? parse(answer) : answer;
  const rotated = operation === 'RotateSeedPair';
  if (!isRecord(reply) || (Array.isArray(reply.errors) && reply.errors.length > 0)) {
    const isDone = at(reply, 'data', rotated ? 'rotateSeedPair' : 'user');
    throw new SeedError('The seed request was rejected.', isDone ? undefined : refusalOf(reply));
  }
  if (at(reply, 'data', 'user') === null)
    throw new SeedError('The casino does not accept your API key.', LOGIN_REJECTED);
  const user = at(reply, ...(rotated ? ['data', 'rotateSeedPair', 'clientSeed', 'user'] : ['data', 'user']));
  const userId = at(user, 'id');
  const clientSeed = at(user, 'activeClientSeed', 'seed');
  const serverSeedId = at(user, 'activeServerSeed', 'id');
  const bets = at(user, 'activeCasinoBets') ?? (rotated ? [] : undefined);
  if (
    !isIdText(userId) ||
    typeof clientSeed !== 'string' ||
    clientSeed.length > MAX_TEXT ||
    !isIdText(serverSeedId) ||
    !Array.isArray(bets)
  ) {
    throw new SeedError('The seed response is invalid.');
  }
  const activeBets = new Map(bets.map((bet) => [textOf(at(bet, 'id')), textOf(at(bet, 'game'))]));
  if (bets.length > MAX_ACTIVE_BETS || ![...activeBets.keys()].every(isIdText)) {
    throw new SeedError('The active bet response is invalid.');
  }
  return { userId, clientSeed, serverSeedId, activeBets };
}

/** Returns the code of a refusal. Undefined: the request may have taken effect. */
export function refusalOf(reply: unknown, status?: number): string | undefined {
  if (lacksLogin(reply, status)) return LOGIN_REJECTED;
  return isRefused(reply, status) ? REFUSED_BY_CASINO : undefined;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new SeedError('The seed response is not valid JSON.');
  }
}

function at(value: unknown, ...path: string[]): unknown {
  return path.reduce((found, key) => (isRecord(found) ? found[key] : undefined), value);
}
