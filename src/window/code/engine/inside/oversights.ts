import type { GameId } from '../../../../common/games.ts';
import { isSame, own } from '../../../../common/json.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { SIDE_BETS } from '../../../../common/scripts/catalog/tables.ts';
import { countSlips } from '../../../../common/slips.ts';
import { variable } from './globals.ts';
import { COMMON, type ScriptBet, VARIABLES } from './variables.ts';

// A script with a misspelled variable still bets, but not what its author believes. This finds such names.

const HOOKS = ['beforeBet', 'afterBet', 'decideAction'];
const COMMON_NAMES = [...Object.keys(COMMON), 'game', 'gameName', 'amount', 'stake', 'mode', 'readBetId'];

/** Whether two names differ only in case, or a longer name in one typing error. */
function isSlip(written: string, name: string): boolean {
  return countSlips(written, name) <= (written.length > 4 ? 1 : 0);
}

/** Returns the name that the author probably meant. Undefined if only one of the two holds a list. */
function findMeant(name: string, read: readonly string[]): string | undefined {
  const meant = read.find((other) => isSlip(name, other));
  return Array.isArray(variable(name)) === Array.isArray(variable(meant ?? '')) ? meant : undefined;
}

/**
 * Returns remarks on names that the script has set but the game doesn't read. New names are added to `known`,
 * so each of them is checked only once.
 */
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
    // Some settings have one name in hook functions and another as a variable.
    const meant = own(names, name) ?? (added.includes(name) ? findMeant(name, read) : undefined);
    const isSetting = foreign.includes(name) || Object.hasOwn(fields, name);
    const advice = meant ? ` Did you mean "${meant}"?` : instead;
    return meant || isSetting ? [`This game does not read "${name}".${advice}`] : [];
  });
}

export interface Staked {
  readonly amount: unknown;
  readonly bet: ScriptBet;
}

/** Returns a remark if a new `amount` has not changed the bet, because the game reads other variables. */
export function findIdleAmount(game: GameId, before: Staked | null, { amount, bet }: Staked): string[] {
  const isIdle = before && before.amount !== undefined && before.amount !== amount && isSame(before.bet, bet);
  const { first, amount: sum } = SCRIPT_GAMES[game].variables;
  return isIdle && sum ? [`This bet does not read "amount". It reads ${Object.keys(first).join(', ')}.`] : [];
}

/** Returns remarks on values that the author hardly means. A number as a text often comes from `toFixed`. */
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

/** Returns remarks on lines that JavaScript accepts, but that don't do what their author means. */
export function findMisread(source: string): string[] {
  return source.split('\n').flatMap((line, i) => {
    const code = line.replace(/\/\/.*/, '');
    const [, whole, fraction] = /^\s*[\w.]+\s*=\s*(\d+),(\d+)\s*(?:;.*)?$/.exec(code) ?? [];
    const [, uncalled] = /(?:^|[;{)]|\belse)\s*((?:bot|engine)\.\w+)\s*(?:[;}]|$)/.exec(code) ?? [];
    const [, declared = ''] = /\b(?:function|const|let)\s+(\w+)/.exec(code) ?? [];
    const hook = HOOKS.find((name) => name !== declared && isSlip(declared, name));
    return [
      ...(whole
        ? [`"${whole},${fraction}" counts as ${whole}. Write ${whole}.${fraction} with a point.`]
        : []),
      ...(uncalled ? [`"${uncalled}" does nothing without brackets. Write ${uncalled}().`] : []),
      ...(hook ? [`The window does not call "${declared}". Did you mean "${hook}"?`] : []),
    ].map((remark) => `Line ${i + 1}: ${remark}`);
  });
}
