import type { GameId } from '../../../../common/games.ts';
import { isSame, own } from '../../../../common/json.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { SIDE_BETS } from '../../../../common/scripts/catalog/tables.ts';
import { countSlips } from '../../../../common/slips.ts';
import { variable } from './globals.ts';
import { COMMON, type ScriptBet, VARIABLES } from './variables.ts';

// A script that sets a name in vain goes on betting, by other values than its author believes.

const COMMON_NAMES = [...Object.keys(COMMON), 'game', 'gameName', 'amount', 'stake', 'mode', 'readBetId'];

/** Other capitals, or one slip in a longer word. */
function isSlip(written: string, name: string): boolean {
  return countSlips(written, name) <= (written.length > 4 ? 1 : 0);
}

/** The name that the script's author had in mind, unless this one holds something of another kind. */
function findMeant(name: string, read: readonly string[]): string | undefined {
  const meant = read.find((other) => isSlip(name, other));
  return Array.isArray(variable(name)) === Array.isArray(variable(meant ?? '')) ? meant : undefined;
}

/** What a script has set that the open game does not read. Each name that is not `known` is looked at once. */
export function findUnread(game: GameId, known: Set<string>): string[] {
  const { fields, variables } = SCRIPT_GAMES[game];
  const { first, names = {} } = variables;
  const ownNames = Object.keys(first);
  const read = [...ownNames, ...COMMON_NAMES];
  const added = Object.keys(globalThis).filter((name) => !known.has(name));
  for (const name of added) known.add(name);
  const foreign = VARIABLES.filter(
    (name) => ![...read, ...SIDE_BETS].includes(name) && variable(name) !== undefined,
  );
  const instead = ownNames.length ? ` It reads ${ownNames.join(', ')}.` : '';
  return [...added, ...foreign].flatMap((name) => {
    if (typeof variable(name) === 'function') return [];
    // Hook functions call some settings otherwise than variables do.
    const meant = own(names, name) ?? (added.includes(name) ? findMeant(name, read) : undefined);
    const isSetting = foreign.includes(name) || Object.hasOwn(fields, name);
    const advice = meant ? ` Did you mean "${meant}"?` : instead;
    return meant || isSetting ? [`This game does not read "${name}".${advice}`] : [];
  });
}

export interface Staked {
  /** What the script has set `amount` to. */
  readonly amount: unknown;
  readonly bet: ScriptBet;
}

/** A new amount, and the same bet: its stakes stand in variables of their own. */
export function findIdleAmount(game: GameId, before: Staked | null, { amount, bet }: Staked): string[] {
  const isIdle = before && before.amount !== undefined && before.amount !== amount && isSame(before.bet, bet);
  const { first, amount: sum } = SCRIPT_GAMES[game].variables;
  return isIdle && sum ? [`This bet does not read "amount". It reads ${Object.keys(first).join(', ')}.`] : [];
}

/** Values of the next bet that are hardly meant. `toFixed` makes a text of a number. */
export function findDoubtful(game: GameId): string[] {
  const { first, amount } = SCRIPT_GAMES[game].variables;
  const isStakeless = !amount && variable('betSize') === undefined;
  const texts = ['betSize', ...Object.keys(first)].flatMap((name) => {
    const value = variable(name);
    const isNumeric = typeof value === 'string' && value.trim() !== '' && Number.isFinite(Number(value));
    const called = name === 'betSize' ? 'amount' : name;
    return isNumeric ? [`${called} is the text "${value}". Write Number(...) to make it a number.`] : [];
  });
  return [
    ...(isStakeless ? ['No amount is set, so the bet is placed with 0.'] : []),
    ...(variable('blackjackInsurance') === true ? ['Insurance is always declined.'] : []),
    ...texts,
  ];
}

/** `target = 2,5` sets 2. */
export function findDecimalCommas(source: string): string[] {
  return source.split('\n').flatMap((text, i) => {
    const [, whole, fraction] = /^\s*[\w.]+\s*=\s*(\d+),(\d+)\s*(?:;.*|\/\/.*)?$/.exec(text) ?? [];
    return whole
      ? [`Line ${i + 1}: "${whole},${fraction}" counts as ${whole}. Write ${whole}.${fraction} with a point.`]
      : [];
  });
}
