import { formatAmountInput } from '../../../../common/money/wallet.ts';
import { Emitter, type Signal } from '../../../../common/signal.ts';
import { element } from '../../../dom.ts';
import { endTyping, refuse, showsOldValue, typedText, writeField } from '../../../typing.ts';
import type { DisplayUnit } from '../desk.ts';
import type { AmountStyle } from '../game-record.ts';
import type { TypedAmount } from '../loops/run-screen.ts';
import { type ReadNumber, readLeading } from '../numbers.ts';
import { type NumberOptions, numberInput, refusalOf, showRaise } from './fields.ts';

export interface AmountField extends TypedAmount {
  readonly input: HTMLInputElement;
  /** Belong below the field: the name of its unit, and the hint. */
  readonly notes: readonly HTMLElement[];
  /** Like `text`, but while the player is typing, it is what he has typed. Only `text` is bet. */
  readonly entry: string;
  /** What the player had set before a run raised the amount. Null: no run has raised it. */
  readonly raisedFrom: number | null;
  /** The entry or its value has changed, by the player, the run or the rates. */
  readonly shown: Signal<void>;
  /** Drops an unfinished entry. Without a run, the player must enter the amount again, and reads why. */
  askAgain(why: string): void;
}

export interface AmountFieldOptions extends NumberOptions {
  readonly digits?: AmountStyle['digits'];
  readonly isWhole?: AmountStyle['isWhole'];
  /** The name of the unit, if not the display unit. The caption of the field names it. */
  readonly unitName?: string | undefined;
  /** Stands before the hint. Without a sign, there is no hint. */
  readonly sign?: '~' | '≈' | undefined;
  /** Raises the amount to the casino's smallest bet. */
  readonly isBet?: boolean;
  /** Whether a run bets the amount. */
  readonly isInUse?: () => boolean;
  /** A refused entry ends the run. Otherwise, the run goes on with the last amount. */
  readonly endsRun?: boolean | undefined;
  readonly readNumber?: ReadNumber;
}

/** A field for an amount in the display unit. */
export function amountField(unit: DisplayUnit, options: AmountFieldOptions): AmountField {
  const {
    digits,
    isWhole,
    sign,
    unitName,
    isBet,
    isInUse,
    endsRun,
    readNumber = readLeading,
    ...rest
  } = options;
  const currency = () => unitName ?? unit.name;
  const range = { min: 0, currency };
  const input = numberInput({ ...range, ...rest });
  const unitNote = element('span', { class: 'amount-unit' }, currency());
  const hint = element('div', { class: isBet ? 'dice-bet-hint' : 'dice-advanced-hint' });
  const typed = new Emitter<void>();
  const shown = new Emitter<void>();
  let accepted = Number(rest.value ?? 0);
  /** The amount that the player has set. A run may have raised it since. */
  let own = accepted;
  /** What the field shows for the accepted amount. It may have fewer digits. */
  let written: string | null = null;

  /** Returns the exact amount. The field has no room for all digits, for example of 1 USD in bitcoin. */
  const exactText = (text = typedText(input)) => (text === written ? String(accepted) : text);
  const entry = () => (showsOldValue(input) ? exactText() : exactText(input.value));
  const raisedFrom = () => {
    // No run has raised a number that the player is still typing, or an entry that is refused.
    const isAccepted = readNumber(entry()) === accepted;
    return isAccepted && accepted > own ? own : null;
  };
  const inUnit = (value: number) => `${formatAmountInput(value)} ${currency()}`;
  const renderAmountHint = () => {
    const worth = sign ? unit.hint(readNumber(entry()), isWhole) : '';
    hint.textContent = worth && `${sign} ${worth}`;
    if (isBet) {
      if (showsOldValue(input)) hint.textContent = `Next bet: ${inUnit(accepted)}.`;
      const from = raisedFrom();
      showRaise(hint, from === null ? null : inUnit(from));
    }
    shown.emit();
  };
  const move = (value: number) => {
    accepted = value;
    written = digits === 'fixed' ? value.toFixed(unit.decimals) : formatAmountInput(value);
    refuse(input, '');
    writeField(input, written);
    renderAmountHint();
  };
  const write = (value: number) => {
    own = value;
    move(value);
  };

  // When the player leaves the field, it shows what a run has written since.
  for (const type of ['input', 'blur']) input.addEventListener(type, renderAmountHint);
  input.addEventListener('change', () => {
    const why = refusalOf(typedText(input), range);
    if (!why) {
      const value = readNumber(typedText(input));
      write(isBet ? unit.clampMinimumBet(value) : value);
      return typed.emit();
    }
    // If the entry is refused, a limit keeps its last value and still protects the player. The amount of a
    // bet stays wrong until the player corrects it, and no run can start before that.
    const isKept = !isBet || (isInUse?.() && !endsRun);
    if (isKept) move(accepted);
    refuse(input, isKept ? `${why} It is still ${input.value}.` : why);
    renderAmountHint();
    if (!isKept) typed.emit();
  });
  const askAgain = (why: string) => {
    const { value } = input;
    if (!endTyping(input)) return;
    // The amount from before is not what the player wants to bet. But a run goes on with it.
    if (isBet && !isInUse?.() && value !== input.value) {
      written = null;
      writeField(input, '');
      refuse(input, `${why} Enter the amount again.`);
      typed.emit();
    }
  };
  unit.changed.listen((convert) => {
    own = unit.clampMinimumBet(convert(own) ?? 0);
    // "50", typed for USDT, must not become 50 BTC in a new currency.
    askAgain('The unit has changed.');
    unitNote.textContent = currency();
    renderAmountHint();
  });
  unit.ratesChanged.listen(() => {
    const value = readNumber(exactText());
    const least = isBet && value > 0 ? unit.clampMinimumBet(value) : value;
    if (least > value) write(least);
    else renderAmountHint();
  });

  return {
    input,
    notes: unitName ? [hint] : [unitNote, hint],
    typed,
    shown,
    write,
    move,
    askAgain,
    get text() {
      return exactText();
    },
    get entry() {
      return entry();
    },
    get raisedFrom() {
      return raisedFrom();
    },
  };
}
