import assert from 'node:assert/strict';
import { test } from 'node:test';
import { drawNumbers } from './fair.ts';
import type { Fields, Game } from './game.ts';
import { findGame } from './games.ts';

/** What a game pays on the average for each unit of the stake, when the same choice is played so often. */
function shareOf(id: string, fields: Fields, bets = 40_000): number {
  const game = findGame(id) as Game;
  const choice = game.choose(fields);
  const draw = drawNumbers({ serverSeedId: '', serverSeed: id, clientSeed: '' }, 0);
  let paid = 0;
  for (let bet = 0; bet < bets; bet++)
    paid += Number(game.settle(choice, game.draw(choice, draw)).multiplier);
  return paid / bets;
}

/** Without what floating point adds in the last places. */
const cut = (value: number) => Number(value.toPrecision(12));

export type Case = readonly [
  id: string,
  fields: Fields,
  drawn: unknown,
  multiplier: number | readonly number[],
  state?: Fields,
];

/** Each case: what the game pays for a choice when chance has decided so, and what it tells of it. */
export function testCases(cases: readonly Case[]): void {
  for (const [id, fields, drawn, multiplier, state] of cases) {
    test(`${id} ${JSON.stringify(fields)} pays ${multiplier} on ${JSON.stringify(drawn)}`, () => {
      const game = findGame(id) as Game;
      const settled = game.settle(game.choose(fields), drawn);
      const [paid, expected] = [settled.multiplier, multiplier].map((one) => [one].flat());
      assert.deepEqual(paid?.map(cut), expected?.map(cut));
      for (const [name, value] of Object.entries(state ?? {})) assert.deepEqual(settled.state[name], value);
    });
  }
}

/** Every choice brings back what the casino promises, give or take what so many bets leave to chance. */
export function testShares(choices: readonly (readonly [id: string, fields: Fields])[], share = 0.98): void {
  for (const [id, fields] of choices) {
    test(`${id} ${JSON.stringify(fields)} pays back ${share}`, () => {
      const paid = shareOf(id, fields);
      assert.ok(Math.abs(paid - share) < 0.03, String(paid));
    });
  }
}

/** Requests that the casino must not take for a bet. */
export function testRefusals(wrong: readonly (readonly [id: string, fields: Fields])[]): void {
  for (const [id, fields] of wrong) {
    test(`${id} refuses ${JSON.stringify(fields)}`, () => {
      assert.throws(() => findGame(id).choose(fields), { errorType: 'invalidInput' });
    });
  }
}
