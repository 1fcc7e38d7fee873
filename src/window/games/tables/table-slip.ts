import { isRecord } from '../../../common/json.ts';
import { unitsToFixed } from '../../../common/money/decimal.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import type { CodeHost, DisplayUnit } from '../kit/desk.ts';
import type { Setting } from '../kit/driver.ts';
import { profitJudge, type Refused, type Stakes, withoutCut } from '../kit/loops/stakes.ts';
import type { Screen } from '../kit/screen.ts';
import { chipValues, type SlipQuote } from './quote.ts';
import type { Place, SlipEntry, UsdBetSlip } from './slip.ts';
import { parseUsd, USD_SCALE } from './usd.ts';

/** The part of a game's model that the slip needs. */
export interface SlipModel<Key extends readonly string[], P extends Place> {
  createSlip(): UsdBetSlip<Key, P>;
  quote(entries: readonly SlipEntry<P>[], rate: unknown): SlipQuote<P>;
  /** Returns the words that name a place in `add`. */
  keyOf(place: P): Key;
}

/** The chips on the table. The player lays them, and each bet of a run stakes all of them. */
export interface TableSlip<Key extends readonly string[], P extends Place> {
  readonly stakes: Stakes;
  readonly changed: Signal<void>;
  readonly chip: number | null;
  readonly isLocked: boolean;
  chips(): readonly number[];
  entries(): readonly SlipEntry<P>[];
  /** Returns the total that the player has laid, in dollars. Null: no run has raised it since. */
  raisedFrom(): number | null;
  quote(): SlipQuote<P>;
  choose(chip: number): void;
  /** Lays the chosen chip on a place. */
  lay(...place: Key): void;
  undo(): void;
  clear(): void;
  scale(factor: number): void;
  /** The chips for scripts and challenges. */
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
  /** The chips that the player has laid. */
  let own = createSlip();
  /** The chips with which the run has begun. A reset returns to them. */
  let laid = own;
  /** The chips of the next bet. The Advanced rules can raise them without a change of `laid`. */
  let slip = laid;
  let chip: number | null = null;
  /** The number of the player's changes, now and when the last bet was staked. */
  let edits = 0;
  let staked = 0;
  /** The chips exactly as a script has laid them. A new rate may have raised the ones on the table. */
  let named: readonly SlipEntry<P>[] | null = null;
  let isRunning = false;
  /** Whether the run stakes these chips. Otherwise a challenge or a script sets the total. */
  let isOwnRun = false;

  const chips = () => chipValues(unit.usdRate);
  const quoteNow = () => quote(slip.getEntries(), unit.usdRate);
  /** While the Advanced rules or a script decide about the chips, the player can't change them. */
  const isLocked = () => isRunning && (screen.advanced.isOpen() || code.isActive());

  const fill = (entries: readonly SlipEntry<P>[]) => {
    const next = createSlip();
    return entries.every((entry) => next.add(...keyOf(entry), entry.usd)) ? next : null;
  };
  const accept = () => {
    own = laid = slip;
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
    // A new rate can raise the smallest chip, and no chip on the table may be smaller.
    const raise = (chips: typeof slip) => {
      const entries = chips.getEntries();
      if (entries.every(({ usd }) => usd >= least)) return chips;
      return fill(entries.map((entry) => ({ ...entry, usd: Math.max(entry.usd, least) }))) ?? chips;
    };
    if (isOwnRun || !isRunning) {
      const isOwn = slip === laid;
      own = raise(own);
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

  const raisedFrom = () => (slip.getTotalUsd() > own.getTotalUsd() ? own.getTotalUsd() : null);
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
    raisedFrom,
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
    undo: () =>
      edit(() => {
        if (raisedFrom() === null) return slip.undo();
        slip = own;
        return true;
      }),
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
        // The smallest chip may be higher than when the script chose these.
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
        edits += 1;
        changed.emit();
      },
      step(side) {
        // If the player has changed the chips since this bet was sent, the next bet stakes them unchanged.
        if (edits !== staked) return null;
        named = null;
        const { action, percent } = screen.advanced.step(side);
        const next = action === 'increase' ? slip.copy() : laid;
        const isDone = next === laid || scaleBy(next, percent);
        if (isDone) slip = next;
        changed.emit();
        return isDone ? null : { why: REFUSED_STEP };
      },
      isMoved: isRaised,
      judge() {
        const { currency, usdRate } = unit;
        const asked = slip.getTotalUsd() / (usdRate ?? Number.NaN);
        const cuts = slip.getEntries().length;
        // The limits are in dollars, like the chips.
        const dollars = { name: 'USD', currency, toDisplay: (amount: number) => usdRate && amount * usdRate };
        const judge = profitJudge(dollars, screen.advanced);
        return (result) => judge(withoutCut(result, asked, cuts));
      },
    },
  };
}

/** Raises every bet by exactly this percentage. Returns false if that is not possible. */
function scaleBy(slip: Pick<UsdBetSlip<readonly []>, 'scale'>, percent: string): boolean {
  const growth = parseUsd(percent.trim().replace(',', '.'));
  if (growth === null) return false;
  const whole = 100 * USD_SCALE;
  return slip.scale(unitsToFixed(BigInt(whole + growth), 10));
}
