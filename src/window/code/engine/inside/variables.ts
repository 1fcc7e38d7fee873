import type { GameId } from '../../../../common/games.ts';
import type { Fields } from '../../../../common/json.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { SIDE_BETS } from '../../../../common/scripts/catalog/tables.ts';
import { readNumber, readYesOrNo, settingsOf } from '../../../../common/scripts/catalog/variables.ts';
import type { BetSettings } from '../../../../common/scripts/records.ts';

export const COMMON = { betSize: 0, asyncMode: false, lookupBetIds: false };

/** All variables that a script can set. */
export const VARIABLES: readonly string[] = [
  ...new Set([
    'game',
    ...Object.keys(COMMON),
    ...Object.values(SCRIPT_GAMES).flatMap(({ variables }) => Object.keys(variables.first)),
    ...SIDE_BETS,
  ]),
];

export interface ScriptBet {
  /** A number in the bet currency, or an amount of money in any currency. */
  readonly amount: unknown;
  readonly settings: BetSettings;
  readonly mode: 'slow' | 'fast';
}

/** Reads the next bet from the script's variables. */
export function readBet(game: GameId, given: Fields): ScriptBet {
  const entry = SCRIPT_GAMES[game];
  const { first, amount } = entry.variables;
  const values = { ...COMMON, ...first, ...given };
  const stake = amount ? amount(values) : values.betSize;
  const isMoney = typeof stake === 'object' && stake !== null && !Array.isArray(stake);
  return {
    amount: isMoney ? stake : readNumber('amount', stake),
    settings: settingsOf(entry, values),
    mode: readYesOrNo('asyncMode', values.asyncMode) ? 'fast' : 'slow',
  };
}
