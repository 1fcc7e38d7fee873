/*
 * Draws ten different numbers of forty and counts how many of them the player chose. The pay comes
 * from a text table, addressed by risk, by how many numbers were chosen and by how many were
 * right. The draw does not depend on the choice.
 */
import { drawDifferent } from '../fair.ts';
import { game, readNumbers, readWord } from '../game.ts';

const NUMBERS = 40;
const DRAWN = 10;

/** Each risk has a line for each count of chosen numbers, with the multipliers for 0, 1, 2 ... right ones. */
const PAYS = {
  classic: `
    0 3.96
    0 1.9 4.5
    0 1 3.1 10.4
    0 0.8 1.8 5 22.5
    0 0.25 1.4 4.1 16.5 36
    0 0 1 3.68 7 16.5 40
    0 0 0.47 3 4.5 14 31 60
    0 0 0 2.2 4 13 22 55 70
    0 0 0 1.55 3 8 15 44 60 85
    0 0 0 1.4 2.25 4.5 8 17 50 80 100`,
  low: `
    0 1.85
    0 2 3.8
    0 1.1 1.38 26
    0 0 2.2 7.9 90
    0 0 1.5 4.2 13 300
    0 0 1.1 2 6.2 100 700
    0 0 1.1 1.6 3.5 15 225 700
    0 0 1.1 1.5 2 5.5 39 100 800
    0 0 1.1 1.3 1.7 2.5 7.5 50 250 1000
    0 0 1.1 1.2 1.3 1.8 3.5 13 50 250 1000`,
  medium: `
    0 2.75
    0 1.8 5.1
    0 0 2.8 50
    0 0 1.7 10 100
    0 0 1.4 4 14 390
    0 0 0 3 9 180 710
    0 0 0 2 7 30 400 800
    0 0 0 2 4 11 67 400 900
    0 0 0 2 2.5 5 15 100 500 1000
    0 0 0 1.6 2 4 7 26 100 500 1000`,
  high: `
    0 3.96
    0 0 17.1
    0 0 0 81.5
    0 0 0 10 259
    0 0 0 4.5 48 450
    0 0 0 0 11 350 710
    0 0 0 0 7 90 400 800
    0 0 0 0 5 20 270 600 900
    0 0 0 0 4 11 56 500 800 1000
    0 0 0 0 3.5 8 13 63 500 800 1000`,
};

type Risk = keyof typeof PAYS;
/**
 * Taken from the table's keys, so a new risk there is at once accepted in requests.
 */
const RISKS = Object.keys(PAYS) as Risk[];

function pay(risk: Risk, chosen: number, hits: number): number {
  return Number(PAYS[risk].trim().split('\n')[chosen - 1]?.trim().split(' ')[hits]);
}

/** The numbers go from 0 to 39. */
export const keno = game<{ risk: Risk; numbers: readonly number[] }, readonly number[]>({
  title: 'Keno',
  path: 'keno/bet',
  identified: false,
  fields: ['risk', 'numbers'],
  example: { risk: 'low', numbers: [1] },
  // At most ten numbers, because each risk has ten lines.
  choose: (fields) => ({
    risk: readWord(fields, 'risk', RISKS),
    numbers: readNumbers(fields, 'numbers', 10, NUMBERS),
  }),
  draw: (_, draw) => drawDifferent(draw, DRAWN, NUMBERS),
  settle({ risk, numbers }, drawnNumbers) {
    // Counts entries of the player's list, so the count relies on these being different numbers.
    const hits = numbers.filter((number) => drawnNumbers.includes(number)).length;
    return {
      multiplier: pay(risk, numbers.length, hits),
      state: { risk, drawnNumbers, selectedNumbers: numbers },
    };
  },
});
