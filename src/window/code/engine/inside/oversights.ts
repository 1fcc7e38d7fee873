import type { GameId } from '../../../../common/games.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { SIDE_BETS } from '../../../../common/scripts/catalog/tables.ts';
import { variable } from './globals.ts';
import { COMMON, VARIABLES } from './variables.ts';

// A script that sets a name in vain goes on betting, by other values than its author believes.

const COMMON_NAMES = [...Object.keys(COMMON), 'game', 'gameName', 'amount', 'stake', 'mode', 'readBetId'];

/** Other capitals, or in a longer word one letter too many, missing or wrong, or two that have changed places. */
function isSlip(written: string, name: string): boolean {
  const [a, b] = [written.toLowerCase(), name.toLowerCase()];
  let i = 0;
  while (i < a.length && a[i] === b[i]) i += 1;
  const isNear =
    a.slice(i + 1) === b.slice(i + 1) ||
    a.slice(i + 1) === b.slice(i) ||
    a.slice(i) === b.slice(i + 1) ||
    a.slice(i) === `${b[i + 1]}${b[i]}${b.slice(i + 2)}`;
  return a === b || (a.length > 4 && isNear);
}

/** What a script has set that the open game does not read. `known`: the names that were there before it. */
export function findUnread(game: GameId, known: ReadonlySet<string>): string[] {
  const own = Object.keys(SCRIPT_GAMES[game].variables.first);
  const read = [...own, ...COMMON_NAMES];
  const slips = Object.keys(globalThis).flatMap((name) => {
    const meant = known.has(name) ? undefined : read.find((other) => isSlip(name, other));
    const [value, other] = [variable(name), variable(meant ?? '')];
    const isMeant = meant && typeof value !== 'function' && Array.isArray(value) === Array.isArray(other);
    return isMeant ? [`This game does not read "${name}". Did you mean "${meant}"?`] : [];
  });
  const foreign = VARIABLES.filter(
    (name) => ![...read, ...SIDE_BETS].includes(name) && variable(name) !== undefined,
  );
  const instead = own.length ? ` It reads ${own.join(', ')}.` : '';
  return [...slips, ...foreign.map((name) => `This game does not read "${name}".${instead}`)];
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
