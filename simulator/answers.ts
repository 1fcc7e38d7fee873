/*
 * Answers the HTTP requests of the simulated site. Bet routes and GraphQL operations are read,
 * carried out for the signed-in account and collected in a `Deed`; other paths get a thumbnail or
 * a page. A mood, taken per request, can withhold the work, spoil the answer or shift its timing.
 * The order matters: the work comes first, then the feeds and delays, and only then is the final
 * form of the answer chosen, so a bet can be booked and published although its answer never
 * arrives.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Account } from './accounts.ts';
import { type Casino, continueBet, type PlacedBet, placeBet } from './casino.ts';
import type { Answer, SeenRequest, Silence } from './exchange.ts';
import type { Fields } from './game.ts';
import { GAMES, ROUTES, type Route } from './games.ts';
import { execute, readOperation } from './graphql/execute.ts';
import type { LiveSocket } from './live.ts';
import type { Misbehaviour, Moods } from './misbehaviour.ts';
import { Refusal } from './refusal.ts';
import type { Rounds } from './rounds/rounds.ts';
import { describeBet, mutations, queries } from './schema.ts';
import { accountByCookie, answerPage, statusPage, wallPage } from './site.ts';
import { answerThumbnail, slotQueries } from './slots.ts';
import type { Bookmaker } from './sports/bookmaker.ts';
import { APART_MS, publishBalance, publishBet, publishLater } from './telling.ts';

export interface Desk {
  readonly casino: Casino;
  readonly moods: Moods;
  readonly live: LiveSocket;
  readonly rounds: Rounds;
  readonly sports: Bookmaker;
}

const BETS = '/_api/casino/';
/** The game that a mutation bets on, by the mutation's root field. */
const BET_MUTATIONS: ReadonlyMap<string, string> = new Map([
  ...[...GAMES].flatMap(([id, { mutation }]): [string, string][] => (mutation ? [[mutation, id]] : [])),
  ['multiplayerCrashBet', 'crash'],
  ['slideBets', 'slide'],
  ['sportBet', 'sports'],
]);

const GRAPHQL_PATHS = ['/_api/graphql', '/_api/v1/graphql'];

export async function answerRequest(desk: Desk, request: SeenRequest): Promise<Answer | Silence> {
  const route = request.path.startsWith(BETS) && ROUTES.get(request.path.slice(BETS.length));
  const isGraphql = GRAPHQL_PATHS.includes(request.path);
  if (!route && !isGraphql) {
    // Outside bets and GraphQL, `cut` is the only answer of a mood that has an effect.
    const { answer } = desk.moods.take([request.path], false);
    return answer === 'cut' ? answer : (answerThumbnail(request.path) ?? answerPage(desk.casino, request));
  }

  // The mood stays empty until the request is matched to a game or an operation, so a refusal
  // before that is answered normally.
  const deed: Deed = { desk, request, placed: [], mood: {} };
  let answer: Answer;
  try {
    if (request.method !== 'POST') throw new Refusal('method', 'Only POST is answered here.');
    const reply: Fields = route ? answerBet(deed, route) : { data: answerGraphql(deed) };
    const { answer: complaint } = deed.mood;
    // With `booked`, the work is already done here and only its report is changed: a failure
    // replaces the reply, while an error object is added beside the data.
    if (complaint === 'failure') answer = json(200, failAfter(reply));
    else answer = json(200, typeof complaint === 'object' ? { errors: [complaint], ...reply } : reply);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const errors = [{ errorType: error.errorType, message: error.message }];
    // GraphQL reports a refusal with status 200 and null data. A bet route uses the refusal's own
    // status.
    answer = isGraphql ? json(200, { errors, data: null }) : json(error.status, { errors });
  }

  // This also runs after a refusal, because bets placed before it are already booked and must
  // reach the feeds.
  await announce(deed);
  const { mood } = deed;
  if (mood.answer === 'nothing' || mood.answer === 'cut' || mood.answer === 'disconnected')
    return mood.answer;
  if (mood.answer === 'page') return { ...wallPage, status: 200 };
  if (mood.answer === 'empty') return json(200, {});
  if (typeof mood.answer === 'number') return statusPage(mood.answer);
  // The cookie goes out with normal answers and refusals, but not with the replacements above.
  return mood.cookie ? { ...answer, headers: { ...answer.headers, 'set-cookie': mood.cookie } } : answer;
}

/** Returns an error instead of the normal answer, although the request was carried out. */
function failAfter({ data }: Fields): Fields {
  // Only a GraphQL reply has `data`. A withheld request leaves it empty, and a bet route has none,
  // so both get the internal error; a booked mutation gets an error that names its first field.
  const [field] = Object.keys(data ?? {});
  if (field === undefined) return { errors: [{ message: 'Internal server error' }] };
  const error = { errorType: 'notFound', message: 'The player cannot be found.', path: [field, 'user'] };
  return { errors: [error], data: null };
}

/** Sends the placed bets to the feeds. Resolves when the answer may be sent. */
async function announce({ desk: { live }, placed, mood }: Deed): Promise<void> {
  const { houseBet = 'after' } = mood;
  const publish = () => {
    // A silent mood holds back only hands that are still open. Ended bets are published
    // regardless.
    for (const bet of placed) if (!bet.active || !mood.silent) publishBet(live, bet);
  };
  // Balances are published before any of the waits below, so they can arrive well ahead of the
  // answer.
  for (const bet of placed) publishBalance(live, bet);
  if (houseBet === 'before') {
    publish();
    await pause(APART_MS);
  }
  // This blocks the whole thread, so no other request, timer or socket is served meanwhile.
  // Nothing wakes the wait, so it ends by its timeout. `delayMs` below holds up only this request.
  if (mood.standstillMs) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, mood.standstillMs);
  await mood.wait?.();
  if (mood.delayMs) await pause(mood.delayMs);
  publishLater(houseBet, publish);
}

/** The state of a request until it is answered. */
interface Deed {
  readonly desk: Desk;
  readonly request: SeenRequest;
  readonly placed: PlacedBet[];
  mood: Misbehaviour;
}

function answerBet(deed: Deed, { id, reply, step }: Route): Fields {
  const { desk, request } = deed;
  // The mood is stored before anything can be refused, so that its delays and its form of answer
  // apply to refusals too.
  deed.mood = desk.moods.take([id, request.path], true);
  // Returning here leaves the account, the body and the stake untouched.
  if (isWithheld(deed.mood)) return {};
  const { casino } = desk;
  const account = signedIn(casino, request);
  const fields = readBody(request);
  const { drawn } = deed.mood;
  return {
    [reply]: step
      ? tell(deed, continueBet(casino, account, id, step, fields, drawn))
      : tell(deed, placeBet(casino, account, id, fields, drawn)),
  };
}

function answerGraphql(deed: Deed): Fields {
  const { desk, request } = deed;
  const operation = readOperation(readBody(request));
  // One operation may bet on several games. Fields that are not bets add nothing, and an empty
  // list marks the operation as no bet.
  const games = operation.fields.flatMap(({ name }) => BET_MUTATIONS.get(name) ?? []);
  deed.mood = desk.moods.take([operation.name, request.path, ...games], games.length > 0);
  if (isWithheld(deed.mood)) return {};
  const account = signedIn(desk.casino, request);
  const { casino, rounds, sports } = desk;
  if (operation.kind === 'query') {
    return execute(operation, {
      ...queries(casino, account, (of) => sports.ownBets(of)),
      ...rounds.queries,
      ...slotQueries(request.host),
      ...sports.queries,
    });
  }
  if (operation.kind === 'subscription') throw new Refusal('graphQL', 'Subscriptions need the live socket.');
  return execute(operation, {
    ...mutations(
      account,
      (id, fields) => tell(deed, placeBet(casino, account, id, fields, deed.mood.drawn)),
      (chatId, message, sent) => {
        // The announcer counts the entries of this list as winners, so an entry added here can
        // move a challenge forward.
        casino.chat.push({ chatId, user: account.name, message });
        desk.live.publish('chatMessages', sent, { chatId });
      },
    ),
    ...rounds.mutations(account, deed.mood, (bet) => tell(deed, bet)),
    ...sports.mutations(account),
  });
}

/**
 * Records the bet for the feeds and returns its description for the answer. The label changes the
 * game's name in the answer only; the recorded bet keeps its own.
 */
function tell({ placed, mood }: Deed, bet: PlacedBet): Fields {
  placed.push(bet);
  const told = describeBet(bet);
  return { ...told, game: mood.label ?? told.game };
}

/** Without `booked`, a request is not carried out if its normal answer is withheld. */
function isWithheld({ answer, booked }: Misbehaviour): boolean {
  if (answer === undefined || booked) return false;
  if (typeof answer === 'object') throw new Refusal(answer.errorType, answer.message, answer.status);
  return true;
}

function readBody({ headers, body }: SeenRequest): Fields {
  // Parameters such as a charset may follow the type. A missing header is refused like a wrong
  // one.
  if (!/^application\/json\b/.test(headers['content-type'] ?? '')) {
    throw new Refusal('contentType', 'The body must be application/json.');
  }
  try {
    const fields: unknown = JSON.parse(body);
    if (typeof fields === 'object' && fields !== null && !Array.isArray(fields)) return fields as Fields;
  } catch {
    // Not JSON: refused below.
  }
  throw new Refusal('parse', 'The body must be a JSON object.');
}

function signedIn(casino: Casino, request: SeenRequest): Account {
  // If the cookie finds nobody, the access token still decides.
  const byCookie = casino.goesByCookie ? accountByCookie(casino, request) : undefined;
  const token = request.headers['x-access-token'];
  const account = byCookie ?? casino.accounts.find((one) => one.token === token);
  if (!account) throw new Refusal('notAuthenticated', 'You must be signed in to do that.');
  return account;
}

function json(status: number, value: unknown): Answer {
  const headers = { 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store' };
  return { status, headers, body: JSON.stringify(value) };
}
