import { type Fields, isRecord } from '../../json.ts';
import { dataOf } from '../../replies.ts';
import { ScriptError } from '../fault.ts';
import { getScriptGame, validateAction, validateSettings } from './checks.ts';
import { readNativeAmount } from './stakes.ts';

export interface BetBody {
  readonly game: string;
  /** The body that the game's window built. */
  readonly body: unknown;
  readonly settings?: unknown;
  /** The exact stake. Missing: the body already has it. */
  readonly nativeAmount?: unknown;
  readonly currency?: string;
  readonly precision?: number;
}

/** Writes the plan of a script into the body of a bet request. */
export function projectDecision({ game, body, settings = {}, ...stake }: BetBody): Fields {
  const { nativeAmount, currency, precision = 8 } = stake;
  const check = validateSettings(game, settings);
  const entry = getScriptGame(game);
  if (!check.ok || !entry) {
    throw new ScriptError('invalid-decision', check.ok ? 'Unsupported game.' : check.error);
  }
  if (!isRecord(body)) throw new ScriptError('invalid-request', 'The game request body must be an object.');
  const isGraphql = entry.game.bet.kind === 'graphql';
  const target = isGraphql ? body.variables : body;
  if (!isRecord(target)) {
    throw new ScriptError('invalid-request', 'The variables of the game request must be an object.');
  }
  const staked = {
    ...target,
    ...(nativeAmount === undefined ? {} : { amount: readNativeAmount(nativeAmount) }),
    ...(currency === undefined ? {} : { currency: currency.toLowerCase() }),
  };
  const bet = entry.request?.(check.settings as never, staked, { amount: nativeAmount, precision }) ?? staked;
  return isGraphql ? { ...body, variables: bet } : bet;
}

export interface ActionBody {
  readonly game: string;
  readonly body: unknown;
  readonly decision: unknown;
  readonly round?: Fields;
}

/**
 * Writes an action into the request of a step. Our game windows don't use this or `extractResult`. They are
 * for programs that have only the catalog.
 */
export function projectAction({ game, body, decision, round = {} }: ActionBody): Fields {
  const check = validateAction(game, decision);
  if (!check.ok || !isRecord(body)) {
    throw new ScriptError('invalid-decision', check.ok ? 'Invalid action request.' : check.error);
  }
  const { availableActions } = round;
  if (Array.isArray(availableActions) && !availableActions.includes(check.action.action)) {
    throw new ScriptError('invalid-decision', 'That action is not available in the current hand.');
  }
  return getScriptGame(game)?.next?.(body, check.action, round) ?? body;
}

/** Returns the bet in a casino answer, from any of its levels. */
export function extractResult(game: string, reply: unknown): Fields | null {
  const known = getScriptGame(game)?.game;
  if (!known || !isRecord(reply)) return null;
  const data = dataOf(reply);
  const places = [reply, data, data.casino].filter(isRecord);
  const keys = [known.bet, known.next, known.cashout].flatMap((transport) => transport?.resultKey ?? []);
  return keys.flatMap((key) => places.map((place) => place[key])).find(isRecord) ?? null;
}

/** Returns a bet's state as scripts read it: places count from 1, and colours are named as on the screen. */
export function toPublicState(game: string, state: unknown): Fields {
  if (!isRecord(state)) return {};
  return getScriptGame(game)?.publicState?.(state) ?? state;
}
