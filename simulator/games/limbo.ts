/*
 * Draws one result and compares it with one or two targets, each with its own stake. The targets
 * are held as a list in both cases, so staking and settling share one calculation; only the state
 * differs in form.
 */
import { type Fields, game, invalid, readNumber } from '../game.ts';

const HIGHEST = 1_000_000;

/** A bet has one target, or two with the same amount on each. */
export const limbo = game<readonly number[], number>({
  title: 'Limbo',
  path: 'limbo/bet',
  identified: true,
  fields: ['multiplierTarget', 'multiplierTargets'],
  example: { multiplierTarget: 2 },
  stakes: (targets) => targets.length,
  choose(fields) {
    // Only an undefined `multiplierTargets` selects the single form; null is refused below.
    if (fields.multiplierTargets === undefined) return [readTarget(fields, 'multiplierTarget')];
    const targets = fields.multiplierTargets;
    if (!Array.isArray(targets) || targets.length !== 2 || fields.multiplierTarget !== undefined) {
      throw invalid('multiplierTargets', 'two targets in place of "multiplierTarget"');
    }
    // Each target is wrapped under the plural name, so that a refusal names the field that the
    // player sent.
    return targets.map((target) => readTarget({ multiplierTargets: target }, 'multiplierTargets'));
  },
  // A draw of 0.5 gives floor(198) / 100 = 1.98. Results have two decimals but targets up to four,
  // so a target of 2.005 needs 2.01.
  draw: (_, draw) => Math.min(HIGHEST, Math.max(1, Math.floor(99 / (1 - draw())) / 100)),
  settle(targets, result) {
    const paid = targets.filter((target) => result >= target).reduce((sum, target) => sum + target, 0);
    const [multiplierTarget] = targets;
    // The multiplier applies to the total stake. Targets 2 and 10 with a result of 5 pay 2 on one
    // of two stakes, so 2 / 2 = 1.
    return {
      multiplier: paid / targets.length,
      state: targets.length === 1 ? { result, multiplierTarget } : { result, multiplierTargets: targets },
    };
  },
});

function readTarget(fields: Fields, name: string): number {
  return readNumber(fields, name, 1.01, HIGHEST, 4);
}
