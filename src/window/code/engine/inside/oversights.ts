import type { GameId } from '../../../../common/games.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { SIDE_BETS } from '../../../../common/scripts/catalog/tables.ts';
import { countSlips } from '../../../../common/slips.ts';
import { variable } from './globals.ts';
import { COMMON, VARIABLES } from './variables.ts';

// A script that sets a name in vain goes on betting, by other values than its author believes.

const COMMON_NAMES = [...Object.keys(COMMON), 'game', 'gameName', 'amount', 'stake', 'mode', 'readBetId'];

/** Other capitals, or one slip in a longer word. */
function isSlip(written: string, name: string): boolean {
  return countSlips(written, name) <= (written.length > 4 ? 1 : 0);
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
