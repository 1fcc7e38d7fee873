import { type Game, getGame, RESULT_KEYS } from './games.ts';
import { type Fields, fieldsOf, isRecord, readJson } from './json.ts';

export interface BetRequest {
  readonly game: Game;
  /** For example "bet", "next" or "cashout". */
  readonly operation: string;
  /** The stake, the currency and the player's choices. */
  readonly variables: Fields;
}

/** Whether the request is a step of an open hand. */
export function goesOn({ operation }: Pick<BetRequest, 'operation'>): boolean {
  return operation === 'next' || operation === 'cashout';
}

const LONGEST_QUERY = 262_144;
const LONGEST_BODY = 1_048_576;

/** Returns the bet that a request places or goes on with. Null: the request is no bet. */
export function readBetRequest(request: unknown): BetRequest | null {
  if (!isRecord(request) || typeof request.apiUrl !== 'string') return null;
  const path = pathOf(request.apiUrl);
  const isGraphql = /^\/_api\/(v1\/)?graphql\/?$/.test(path);
  const options = fieldsOf(request.options);
  const method = options.method ?? (isGraphql && Object.hasOwn(request, 'requestBody') ? 'POST' : 'GET');
  if (String(method).toUpperCase() !== 'POST') return null;
  const body = readBody(request.requestBody ?? options.body);
  if (!body) return null;
  return isGraphql ? readMutation(body) : readCasinoCall(path, body);
}

/** Reads the body of a request or an answer: a record, or the JSON text of one. Null: it is neither. */
export function readBody(body: unknown): Fields | null {
  if (typeof body !== 'string') return isRecord(body) ? body : null;
  const parsed = body.length > LONGEST_BODY ? null : readJson(body);
  return isRecord(parsed) ? parsed : null;
}

function pathOf(address: string): string {
  try {
    // `URL` needs an origin to read a bare path. This one is never contacted.
    return new URL(address, 'https://casino.invalid').pathname;
  } catch {
    return '';
  }
}

function readMutation({ query, variables }: Fields): BetRequest | null {
  if (typeof query !== 'string' || query.length > LONGEST_QUERY || !/^\s*mutation\b/.test(query)) return null;
  const names = Array.from(query.matchAll(/\b(\w+)\s*[({]/g), (match) => match[1]!);
  const [field, second] = new Set(names.filter((name) => RESULT_KEYS.has(name)));
  if (!field || second) return null;
  return {
    game: RESULT_KEYS.get(field)!,
    operation: /(Next|Cashout)$/.exec(field)?.[1]?.toLowerCase() ?? 'bet',
    variables: fieldsOf(variables),
  };
}

function readCasinoCall(path: string, body: Fields): BetRequest | null {
  const [, name, operation = ''] = /^\/_api\/casino\/([a-z-]+)\/([a-z]+)\/?$/.exec(path) ?? [];
  const game = getGame(name);
  if (!game) return null;
  const opening = game.bet.kind === 'rest' ? game.bet.path.split('/').at(-1) : 'bet';
  const isStep = game.course === 'steps' && goesOn({ operation });
  return operation === opening || isStep ? { game, operation, variables: body } : null;
}
