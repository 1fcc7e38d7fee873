import { KENO_RISKS } from '../../../common/choices.ts';
import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { binomial, range } from '../kit/numbers.ts';
import { MAX_PICKS, payoutsOf, readDraw } from './model.ts';

const [NUMBERS, DRAWN] = [40, 10];
/** For rules that name no numbers. All numbers are equally likely, so only their count matters. */
const FREE_PICKS = range(1, MAX_PICKS).map((count) => range(1, count));

export const setupFor = challengeSetup(
  { settings: ['risk', 'numbers', 'picks'], goals: ['multiplier', 'hits'] },
  (rule, pays) => {
    const { numbers = rule.picks, stop } = rule;
    // If the rule names numbers, all of them must be drawn.
    const hits = stop.hits ?? numbers?.length;
    const tickets = allowed(KENO_RISKS, rule.risk).flatMap((risk) =>
      (numbers ? [numbers] : FREE_PICKS).map((picked) => ({ risk, numbers: picked })),
    );
    const ticket = likeliest(tickets, ({ risk, numbers: picked }) =>
      payoutsOf(risk, picked.length).reduce(
        (chance, paid, hit) =>
          (hits === undefined || hit === hits) && pays(paid) ? chance + chanceOf(hit, picked.length) : chance,
        0,
      ),
    );
    return (
      ticket && {
        settings: ticket,
        fulfils: (state) => hits === undefined || readDraw(state).hits === hits,
      }
    );
  },
);

/** Returns the chance that exactly this number of picks is drawn. */
function chanceOf(hits: number, picks: number): number {
  return (binomial(DRAWN, hits) * binomial(NUMBERS - DRAWN, picks - hits)) / binomial(NUMBERS, picks);
}
