import type { Simulator } from '../simulator/simulator.ts';
import type { SportBet } from '../simulator/sports/bets.ts';
import type { PageHandle } from './page-handle.ts';

/** The rules that a player sets in the sports window. */
export interface Rules {
  readonly amount: string;
  readonly odds: readonly [string, string];
  readonly live: boolean;
  /** The fewest and the most selections of a bet. Without it: one. */
  readonly selections?: readonly [string, string];
  readonly excluded?: readonly string[];
}

/** The rules of three players who copy different bets from the same feed. */
export const RULE_SETS: readonly Rules[] = [
  { amount: '1', odds: ['1.001', '3'], live: true },
  {
    amount: '0.5',
    odds: ['1.5', '50'],
    live: false,
    selections: ['2', '4'],
    excluded: ['tennis', 'esports'],
  },
  { amount: '2', odds: ['1.2', '1000'], live: false, excluded: ['football'] },
];

const FIELDS = '.sports-rules .game-field';

/** Waits for the feed, and sets the rules with mouse and keyboard. */
export async function setRules(page: PageHandle, rules: Rules): Promise<void> {
  await page.waitFor(() => document.querySelector('.sports-connection[data-state="connected"]'));
  // The window fills in an amount when the casino has sent the currency rates.
  await page.waitFor(
    () => Number(document.querySelector<HTMLInputElement>('.sports-rules input')?.value) > 0,
  );
  const inputs = await page.run((fields) => {
    const all = [...document.querySelectorAll<HTMLInputElement>(`${fields} input`)];
    for (const [place, input] of all.entries()) input.id = `rule${place}`;
    return all.length;
  }, FIELDS);
  if (inputs !== 6) throw new Error(`The sports window has ${inputs} fields.`);
  const write = async (place: number, text: string) => {
    await page.type(`#rule${place}`, text);
    await page.press('Enter');
  };
  const toggle = async (place: number, wanted: boolean) => {
    const selector = `.sports-switch:nth-of-type(${place}) input`;
    if ((await page.run((s) => document.querySelector<HTMLInputElement>(s)?.checked, selector)) !== wanted) {
      await page.click(selector);
    }
  };
  await write(0, rules.amount);
  // Raises the maximum first, so that the minimum is never above it.
  await write(2, '100000');
  await write(1, rules.odds[0]);
  await write(2, rules.odds[1]);
  await toggle(1, rules.live);
  await toggle(2, rules.selections !== undefined);
  if (rules.selections) {
    await write(5, rules.selections[1]);
    await write(4, rules.selections[0]);
  }
  if (rules.excluded) await page.click('.sports-exclusions summary');
  for (const sport of rules.excluded ?? []) await page.click(`.sports-exclusions input[value="${sport}"]`);
}

export async function startCopying(page: PageHandle): Promise<void> {
  await page.click('.sports-start');
  await page.waitFor(() => document.querySelector('[data-run="running"]'));
}

/** The casino's names for the sports in the window, where they differ. */
const SLUGS: Readonly<Record<string, readonly string[]>> = {
  football: ['soccer'],
  hockey: ['ice-hockey'],
  esports: ['counter-strike', 'dota-2'],
};

export const selectionsOf = ({ selections }: Pick<SportBet, 'selections'>): string =>
  selections
    .map(({ id }) => id)
    .sort()
    .join(' ');

/** Returns the selections of each bet that the window must copy, found in the casino's own books. */
export function expectedCopies({ sports }: Simulator, player: string, rules: Rules): readonly string[] {
  const [lowest, highest] = rules.odds.map(Number) as [number, number];
  const [fewest, most] = (rules.selections ?? [1, 1]).map(Number) as [number, number];
  const excluded = (rules.excluded ?? []).flatMap((sport) => SLUGS[sport] ?? sport);
  const fits = (odds: number) => odds >= lowest && odds <= highest;
  const copies = new Set<string>();
  for (const bet of sports.shown) {
    const { selections } = bet;
    const now = selections.map(({ later }) => later);
    const isCopied =
      bet.user !== player &&
      bet.type === 'SportBet' &&
      fits(bet.odds) &&
      selections.length >= fewest &&
      selections.length <= most &&
      !selections.some(({ fixture }) => excluded.includes(fixture.sport)) &&
      now.every(({ active, marketStatus }) => active && marketStatus === 'active') &&
      now.every(
        ({ fixtureStatus }) => fixtureStatus === 'live' || (!rules.live && fixtureStatus === 'active'),
      ) &&
      fits(now.reduce((product, { odds }) => product * odds, 1));
    if (isCopied) copies.add(selectionsOf(bet));
  }
  return [...copies];
}
