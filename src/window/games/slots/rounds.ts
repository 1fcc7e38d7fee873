import { type Fields, fieldsOf, recordsOf } from '../../../common/json.ts';
import { isPresent, parseAmount } from '../../../common/replies.ts';
import { REELS, type Win } from './picture.ts';

/** The result of one spin. Each free spin of a bet is a round too. */
export interface Round {
  readonly multiplier: number;
  readonly scatters: number;
  readonly wins: readonly Win[];
}

export interface SlotBet {
  /** The scatters of the first round that had any. */
  readonly scatters: number;
  /** The number of free spins. Only the last round counts those that were won during free spins. */
  readonly bonus: number;
  readonly rounds: readonly Round[];
}

/** The casino doesn't send the number of scatters, only the multiplier that they pay. */
export function scatterCount(multiplier: number): number {
  const paid = [500, 50, 6, 2].findIndex((least) => multiplier >= least);
  return paid < 0 ? 0 : REELS - paid;
}

export function readSlotBet(state: unknown): SlotBet {
  const given = recordsOf(fieldsOf(state).rounds);
  const scattered = given.map((round) => parseAmount(round.scatterMultiplier)).find((paid) => paid > 0);
  const bonus = [given.at(-1), given[0]].map((round) => round?.bonusTotal).find(isPresent);
  return {
    scatters: scatterCount(scattered ?? 0),
    bonus: Math.round(parseAmount(bonus)) || 0,
    rounds: given.map(readRound),
  };
}

function readRound({ roundMultiplier, scatterMultiplier, paylines }: Fields): Round {
  return {
    multiplier: parseAmount(roundMultiplier) || 0,
    scatters: scatterCount(parseAmount(scatterMultiplier)),
    wins: recordsOf(paylines).flatMap(readWin),
  };
}

function readWin({ payline, hits, symbol }: Fields): readonly Win[] {
  const isSound = Number.isInteger(payline) && Number(payline) >= 0 && Number(hits) >= 1;
  return isSound
    ? [{ line: Number(payline), hits: Math.min(Number(hits), REELS), symbol: String(symbol) }]
    : [];
}
