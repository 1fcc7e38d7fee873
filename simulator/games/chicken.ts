/*
 * Sets up a way of 20 places with `riskyWay`, giving it a paytable per difficulty and the shape of
 * the state to report.
 */
import { readPaytable } from '../paytable.ts';
import { riskyWay } from '../risky-way.ts';

/**
 * The rows follow 0.98 divided by the chance of getting that far: easy starts at 0.98 * 20 / 19 =
 * 1.03 and ends at 0.98 * 20 = 19.6.
 */
export const chicken = riskyWay({
  title: 'Chicken',
  path: 'chicken/bet',
  places: 20,
  // The parameter names become the keys of the state, so renaming one changes the reply.
  tell: (_deathPoint, payoutMultiplier) => ({ _deathPoint, payoutMultiplier }),
  pays: readPaytable(`
    easy 1.03 1.09 1.15 1.23 1.31 1.4 1.51 1.63 1.78 1.96 2.18 2.45 2.8 3.27 3.92 4.9 6.53 9.8 19.6
    medium 1.15 1.37 1.64 2 2.46 3.07 3.91 5.08 6.77 9.31 13.3 19.95 31.92 55.86 111.72 279.3 1117.2
    hard 1.31 1.77 2.46 3.48 5.06 7.59 11.81 19.18 32.89 60.29 120.59 271.32 723.52 2532.32 15193.92
    expert 1.96 4.14 9.31 22.61 60.29 180.88 633.08 2743.35 16460.08 181060.88`),
});
