import { isRecord } from '../../../common/json.ts';
import { unitsToFixed } from '../../../common/money/decimal.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import type { CodeHost, DisplayUnit } from '../kit/desk.ts';
import type { Setting } from '../kit/driver.ts';
import { profitJudge, type Refused, type Stakes, withoutCut } from '../kit/loops/stakes.ts';
import type { Screen } from '../kit/screen.ts';
import { chipValues, type SlipQuote } from './quote.ts';
import type { Place, SlipEntry, UsdBetSlip } from './slip.ts';
import { parseUsd, USD_SCALE, usdText } from './usd.ts';

/** What the slip of a game needs of its model. */
export interface SlipModel<Key extends readonly string[], P extends Place> {
  createSlip(): UsdBetSlip<Key, P>;
  quote(entries: readonly SlipEntry<P>[], rate: unknown): SlipQuote<P>;
  /** The words by which a place is named. */
  keyOf(place: P): Key;
}

/** The chips on the table of a window: the player lays them, and each bet of a run stakes them all. */
export interface TableSlip<Key extends readonly string[], P extends Place> {
  readonly stakes: Stakes;
  readonly changed: Signal<void>;
  readonly chip: number | null;
  readonly isLocked: boolean;
  chips(): readonly number[];
  entries(): readonly SlipEntry<P>[];
  quote(): SlipQuote<P>;
  choose(chip: number): void;
  /** Lays the chosen chip on a place. */
  lay(...place: Key): void;
  undo(): void;
  clear(): void;
  scale(factor: number): void;
  /** The chips as scripts and challenge runs name them. */
  readonly setting: Setting;
  setRunning(isRunning: boolean): void;
}

const REFUSED_CHANGE = 'This change exceeds the supported USD amount or precision.';
const REFUSED_STEP = 'The progression exceeds the supported USD amount or precision.';

export function createTableSlip<Key extends readonly string[], P extends Place>(
  { createSlip, quote, keyOf }: SlipModel<Key, P>,
  unit: DisplayUnit,
  screen: Pick<Screen, 'advanced' | 'say' | 'tabChanged'>,
  code: Pick<CodeHost, 'isActive'>,
): TableSlip<Key, P> {
  const changed = new Emitter<void>();
  /** The chips as the player has laid them: what a reset returns to. */
  let laid = createSlip();
  /** What the next bet stakes: a raise leaves the player's own chips as they are. */
  let slip = laid;
  let chip: number | null = null;
  /** Counts what the player has changed, and how far that was when the last bet was staked. */
  let edits = 0;
  let staked = 0;
  /** The chips as a script has laid them: with a new rate they may be worth more by now. */
  let named: readonly SlipEntry<P>[] | null = null;
  let isRunning = false;
  /** The run stakes the chips themselves, not an amount that a challenge or a script spreads over them. */
  let isOwnRun = false;

  const chips = () => chipValues(unit.usdRate);
  const quoteNow = () => quote(slip.getEntries(), unit.usdRate);
  /** The Advanced rules own the slip while they play, and so does a script. */
  const isLocked = () => isRunning && (screen.advanced.isOpen() || code.isActive());

  const fill = (entries: readonly SlipEntry<P>[]) => {
    const next = createSlip();
    return entries.every((entry) => next.add(...keyOf(entry), entry.usd)) ? next : null;
  };
  const accept = () => {
    laid = slip;
    named = null;
    edits += 1;
    changed.emit();
  };
  const edit = (change: () => boolean, complaint = '') => {
    if (isLocked()) return;
    if (!change()) return complaint ? screen.say(complaint, 'error') : undefined;
    accept();
    screen.say('');
  };
  const refresh = () => {
    const values = chips();
    const [least = 0] = values;
    // With a new rate the smallest chip is another one, and what lies on the table must not fall below it.
    const raise = (chips: typeof slip) => {
      const entries = chips.getEntries();
      if (entries.every(({ usd }) => usd >= least)) return chips;
      return fill(entries.map((entry) => ({ ...entry, usd: Math.max(entry.usd, least) }))) ?? chips;
    };
    if (isOwnRun || !isRunning) {
      const isOwn = slip === laid;
      laid = raise(laid);
      slip = isOwn ? laid : raise(slip);
    }
    if (chip === null || !values.includes(chip)) chip = values[0] ?? null;
    changed.emit();
  };
  screen.tabChanged.listen(() => changed.emit());
  unit.changed.listen(refresh);
  unit.ratesChanged.listen(refresh);
  refresh();

  const isRaised = () => {
    const own = laid.getEntries();
    return slip.getEntries().some(({ usd }, i) => usd !== own[i]?.usd);
  };
  const refusal = (): Refused | null => {
    const { valid, error } = quoteNow();
    return valid ? null : { why: error };
  };

  return {
    changed,
    get chip() {
      return chip;
    },
    get isLocked() {
      return isLocked();
    },
    chips,
    entries: () => slip.getEntries(),
    quote: quoteNow,
    choose(value) {
      if (isLocked()) return;
      chip = value;
      changed.emit();
    },
    lay(...place) {
      // Without a rate there are no chips.
      const complaint = chip === null ? quoteNow().error : REFUSED_CHANGE;
      edit(() => chip !== null && slip.add(...place, chip), complaint);
    },
    undo: () => edit(() => slip.undo()),
    clear: () => edit(() => slip.clear()),
    scale: (factor) => edit(() => slip.scale(factor), REFUSED_CHANGE),
    setting: {
      read: () =>
        (named ?? slip.getEntries()).map(({ group, value, usd }) => ({
          ...(group && { group }),
          value,
          usd,
        })),
      write(wanted) {
        if (!Array.isArray(wanted) || !wanted.every(isRecord)) return;
        const filled = fill(wanted as unknown as SlipEntry<P>[]);
        if (!filled) return;
        slip = filled;
        accept();
        named = slip.getEntries();
        // They may have been laid at another rate.
        refresh();
      },
    },
    setRunning(isOn) {
      isRunning = isOn;
      isOwnRun &&= isOn;
      refresh();
    },
    stakes: {
      begin() {
        laid = slip;
        const refused = refusal();
        isOwnRun = refused === null;
        return refused;
      },
      next() {
        staked = edits;
        const now = quoteNow();
        return now.valid ? now.amount : { why: now.error };
      },
      reset() {
        if (!isRaised()) return;
        slip = laid;
        accept();
      },
      step({ side }) {
        // What the player has laid meanwhile is his own next bet.
        if (side === 'tie' || edits !== staked) return null;
        named = null;
        const { action, percent } = screen.advanced.step(side);
        const next = action === 'increase' ? slip.copy() : laid;
        const isDone = next === laid || scaleBy(next, percent);
        if (isDone) slip = next;
        changed.emit();
        return isDone ? null : { why: REFUSED_STEP };
      },
      raised: () => (isRaised() ? usdText(slip.getTotalUsd()) : null),
      judge() {
        const { currency, usdRate } = unit;
        const asked = slip.getTotalUsd() / (usdRate ?? Number.NaN);
        const cuts = slip.getEntries().length;
        // The limits are dollars, as the chips are.
        const dollars = { name: 'USD', currency, toDisplay: (amount: number) => usdRate && amount * usdRate };
        const judge = profitJudge(dollars, screen.advanced);
        return (result) => judge(withoutCut(result, asked, cuts));
      },
    },
  };
}

/** Grows every bet by a percentage, exactly: 33.3 percent are a factor of 1.333. */
function scaleBy(slip: Pick<UsdBetSlip<readonly []>, 'scale'>, percent: string): boolean {
  const growth = parseUsd(percent.trim().replace(',', '.'));
  if (growth === null) return false;
  const whole = 100 * USD_SCALE;
  return slip.scale(unitsToFixed(BigInt(whole + growth), 10));
}
