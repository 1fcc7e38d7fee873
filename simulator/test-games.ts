import assert from 'node:assert/strict';
import { test } from 'node:test';
import { drawNumbers } from './fair.ts';
import type { Fields, Game } from './game.ts';
import { findGame } from './games.ts';

/** Plays the same choice many times. Returns the average payout for each unit of the stake. */
function shareOf(id: string, fields: Fields, bets = 40_000): number {
  const game = findGame(id) as Game;
  const choice = game.choose(fields);
  const draw = drawNumbers({ serverSeedId: '', serverSeed: id, clientSeed: '' }, 0);
  let paid = 0;
  for (let bet = 0; bet < bets; bet++)
    paid += Number(game.settle(choice, game.draw(choice, draw)).multiplier);
  return paid / bets;
}

/** Removes floating-point errors in the last digits. */
const cut = (value: number) => Number(value.toPrecision(12));

export type Case = readonly [
  id: string,
  fields: Fields,
  drawn: unknown,
  multiplier: number | readonly number[],
  state?: Fields,
];

/** Each case has the player's choice, the result, and what the game must pay and answer. */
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

/** Tests that each choice pays back this share on average. The tolerance allows for chance. */
export function testShares(choices: readonly (readonly [id: string, fields: Fields])[], share = 0.98): void {
  for (const [id, fields] of choices) {
    test(`${id} ${JSON.stringify(fields)} pays back ${share}`, () => {
      const paid = shareOf(id, fields);
      assert.ok(Math.abs(paid - share) < 0.03, String(paid));
    });
  }
}

export function testRefusals(wrong: readonly (readonly [id: string, fields: Fields])[]): void {
  for (const [id, fields] of wrong) {
    test(`${id} refuses ${JSON.stringify(fields)}`, () => {
      assert.throws(() => findGame(id).choose(fields), { errorType: 'invalidInput' });
    });
  }
}
