import { type Game, type GameId, getGame, RESULT_KEYS } from './games.ts';
import { type Fields, fieldsOf, isRecord } from './json.ts';

/** What is known about an answer besides its body. If a game or currency is given, the bet must match it. */
export interface ReplyInfo {
  readonly game?: string | null;
  readonly currency?: string | null;
  readonly ok?: boolean;
  readonly status?: number | null;
}

export interface ReplyMatch {
  readonly bet: Fields;
  readonly game: GameId;
}

export interface SettledBet {
  readonly id: string;
  readonly game: GameId;
  readonly label: string;
  readonly currency: string;
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  /** Crash and Slide only. */
  readonly result?: string;
}

/** The results of settled bets in crash and slide. */
const FINAL_RESULTS: { readonly [id in GameId]?: readonly string[] } = {
  crash: ['busted', 'autocashout', 'cashout', 'maxcashout'],
  slide: ['busted', 'autocashout'],
};

const LARGEST_BATCH = 100;

export function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null;
}

export function isBetId(value: unknown): value is string {
  return typeof value === 'string' && /^[\w:-]{1,160}$/.test(value);
}

/** Returns a currency code in lower case, or an empty text if it is invalid. */
export function normalizeCurrency(value: unknown): string {
  const code = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return /^[a-z0-9]{2,12}$/.test(code) ? code : '';
}

/** Reads an amount, which the casino may write as a number or a text. NaN: it is invalid. */
export function parseAmount(value: unknown): number {
  const isText =
    typeof value === 'string' && value.length <= 64 && /^(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(value);
  const amount = isText ? Number(value) : value;
  return typeof amount === 'number' && Number.isFinite(amount) && amount >= 0 ? amount : Number.NaN;
}

/** Returns the `data` of a GraphQL answer, or an empty record. */
export function dataOf(reply: unknown): Fields {
  return fieldsOf(fieldsOf(reply).data);
}

/** Returns the places where an answer can have a bet or an error: its top, `data` and `data.casino`. */
export function replyLevels(reply: unknown): readonly Fields[] {
  if (!isRecord(reply)) return [];
  if (!isRecord(reply.data)) return [reply];
  return isRecord(reply.data.casino) ? [reply, reply.data, reply.data.casino] : [reply, reply.data];
}

interface BetField {
  readonly game: Game;
  readonly value: unknown;
}

/** Returns all fields that are named like a bet. Their values are not checked. */
function betFields(reply: unknown): readonly BetField[] {
  return replyLevels(reply).flatMap((level) => {
    const fields: BetField[] = [];
    for (const [key, game] of RESULT_KEYS) {
      if (Object.hasOwn(level, key)) fields.push({ game, value: level[key] });
    }
    const tome = level.slotsTomeOfLife;
    if (isRecord(tome) && Object.hasOwn(tome, 'bet')) {
      fields.push({ game: getGame('tomeoflife')!, value: tome.bet });
    }
    return fields;
  });
}

/** Whether an answer has a bet anywhere, even beside errors. */
export function holdsBet(reply: unknown): boolean {
  return betFields(reply)
    .flatMap(({ value }) => value)
    .some((bet) => isRecord(bet) && isBetId(bet.id));
}

function hasErrors(level: Fields): boolean {
  const { error, errors } = level;
  return isPresent(error) || (Array.isArray(errors) ? errors.length > 0 : isPresent(errors));
}

/** Whether the status is 200 to 299, or not known. */
export function wasAnswered({ ok, status }: ReplyInfo): boolean {
  if (ok === false) return false;
  return !isPresent(status) || (typeof status === 'number' && status >= 200 && status < 300);
}

/**
 * Returns the bet in an answer. Null: there is an error, no bet, more than one, or a bet of another game. If
 * the caller names the game, the field of the bet must match it. The game's name inside the bet is then
 * ignored.
 */
export function findResponse(reply: unknown, info: ReplyInfo = {}): ReplyMatch | null {
  if (!isRecord(reply) || !wasAnswered(info) || replyLevels(reply).some(hasErrors)) return null;
  const expected = getGame(info.game);
  const fields = betFields(reply);
  if (fields.length > 1) return null;
  const bet = fields[0] ? fields[0].value : bareBet(reply, expected);
  if (!isRecord(bet) || hasErrors(bet)) return null;
  const named = getGame(bet.game);
  const game = fields[0]?.game ?? named ?? expected;
  if (!game || (expected && expected !== game)) return null;
  const isAskedFor = fields[0] && expected;
  if (!isAskedFor && isPresent(bet.game) && named !== game) return null;
  return { bet: game.course === 'live' ? liveBet(bet, game) : bet, game: game.id };
}

function bareBet(reply: Fields, expected: Game | undefined): Fields {
  if (expected && isRecord(reply.bet)) return reply.bet;
  return expected && isRecord(reply.roll) ? reply.roll : reply;
}

/** Gives a crash or slide bet the form of other bets, with `active` and `state`. */
function liveBet(bet: Fields, game: Game): Fields {
  const status = game.id === 'slide' ? (bet.result ?? bet.slideResult) : bet.result;
  const multiplier = bet.roundMultiplier ?? bet.crashpoint ?? bet.multiplier;
  return {
    ...bet,
    result: status,
    game: game.id,
    active: !isFinal(game.id, status),
    state: {
      ...fieldsOf(bet.state),
      cashoutAt: bet.cashoutAt,
      gameId: bet.gameId,
      status,
      ...(Number.isFinite(multiplier) ? { result: multiplier } : {}),
    },
  };
}

function isFinal(game: GameId, result: unknown): result is string {
  return typeof result === 'string' && (FINAL_RESULTS[game]?.includes(result) ?? false);
}

/** Returns all bets in an answer. If one bet of a slide batch is invalid, returns none. */
export function findResponses(reply: unknown, info: ReplyInfo = {}): readonly ReplyMatch[] {
  const single = () => {
    const match = findResponse(reply, info);
    return match ? [match] : [];
  };
  if (getGame(info.game)?.id !== 'slide') return single();
  if (!isRecord(reply) || hasErrors(reply) || !wasAnswered(info)) return [];
  const batch = dataOf(reply).slideBets ?? reply.slideBets;
  if (batch === undefined) return single();
  if (!Array.isArray(batch) || batch.length > LARGEST_BATCH) return [];
  const matches = batch.flatMap((bet) => findResponse(bet, { ...info, game: 'slide' }) ?? []);
  return matches.length === batch.length ? matches : [];
}

/** Returns the bet in an answer if it is settled and its amounts are valid, or else null. */
export function parseSettled(reply: unknown, info: ReplyInfo = {}): SettledBet | null {
  const match = findResponse(reply, info);
  if (!match || !isOver(match)) return null;
  const { bet } = match;
  const game = getGame(match.game)!;

  const expectedCurrency = normalizeCurrency(info.currency);
  const ownCurrency = normalizeCurrency(bet.currency);
  const currency = ownCurrency || expectedCurrency;
  if (!currency || (isPresent(bet.currency) && !ownCurrency)) return null;
  if (expectedCurrency && expectedCurrency !== currency) return null;

  const amount = parseAmount(bet.amount);
  const payout = parseAmount(bet.payout);
  const payoutMultiplier =
    !isPresent(bet.payoutMultiplier) && amount > 0 ? payout / amount : parseAmount(bet.payoutMultiplier);
  if (!isBetId(bet.id) || ![amount, payout, payoutMultiplier].every(Number.isFinite)) return null;

  const settled = {
    id: bet.id,
    game: game.id,
    label: game.title,
    currency,
    amount,
    payout,
    payoutMultiplier,
  };
  if (game.course !== 'live') return Object.freeze(settled);
  const holds =
    bet.result === 'busted'
      ? payout === 0 && payoutMultiplier === 0
      : payoutMultiplier >= 1 && payout >= amount;
  return holds ? Object.freeze({ ...settled, result: String(bet.result) }) : null;
}

function isOver({ bet, game }: ReplyMatch): boolean {
  const { active } = bet;
  if (active !== false && (isPresent(active) || getGame(game)?.course)) return false;
  return game !== 'samurai' || !hasSpinsLeft(bet);
}

/** Whether a samurai bet has bonus spins left. */
export function hasSpinsLeft(bet: Fields): boolean {
  const next = fieldsOf(bet.state).nextSpinType;
  return /^(bonus|special)$/i.test(String(next));
}
