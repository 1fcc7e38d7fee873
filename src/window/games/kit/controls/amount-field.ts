import { formatAmountInput } from '../../../../common/money/wallet.ts';
import { Emitter, type Signal } from '../../../../common/signal.ts';
import { element } from '../../../dom.ts';
import { endTyping, refuse, typedText, writeField } from '../../../typing.ts';
import type { DisplayUnit } from '../desk.ts';
import type { AmountStyle } from '../game-record.ts';
import type { TypedAmount } from '../loops/run-screen.ts';
import { type ReadNumber, readLeading } from '../numbers.ts';
import { type NumberOptions, numberInput, refusalOf } from './fields.ts';

export interface AmountField extends TypedAmount {
  readonly input: HTMLInputElement;
  /** What belongs to the field: the name of its unit, and what the amount comes to on the other side. */
  readonly notes: readonly HTMLElement[];
  /** The number, or what it is worth, has changed: by the player, the run or the rates. */
  readonly shown: Signal<void>;
}

export interface AmountFieldOptions extends NumberOptions {
  readonly digits?: AmountStyle['digits'];
  readonly isWhole?: AmountStyle['isWhole'];
  /** The name of its unit, where that isn't the player's. */
  readonly unitName?: string | undefined;
  /** The sign before the hint; none: no hint. */
  readonly sign?: '~' | '≈' | undefined;
  /** A bet's amount is never below the casino's smallest bet; a limit may be. */
  readonly isBet?: boolean;
  /** A run bets the amount: when the player commits none, the field has to show again what goes on. */
  readonly isInUse?: () => boolean;
  readonly readNumber?: ReadNumber;
}

/** A field for an amount in the display unit. */
export function amountField(unit: DisplayUnit, options: AmountFieldOptions): AmountField {
  const { digits, isWhole, sign, unitName, isBet, isInUse, readNumber = readLeading, ...rest } = options;
  const currency = () => unitName ?? unit.name;
  const range = { min: 0, currency };
  const input = numberInput({ ...range, ...rest });
  const unitNote = element('span', { class: 'amount-unit' }, currency());
  const hint = element('div', { class: isBet ? 'dice-bet-hint' : 'dice-advanced-hint' });
  const typed = new Emitter<void>();
  const shown = new Emitter<void>();
  let accepted = Number(rest.value ?? 0);
  let written: string | null = null;

  /** The field has no room for the last digits of an amount, as of 1 USD in bitcoin. They count all the same. */
  const exactText = () => {
    const text = typedText(input);
    return text === written ? String(accepted) : text;
  };
  const renderAmountHint = () => {
    const text = sign ? unit.hint(readNumber(exactText()), isWhole) : '';
    hint.textContent = text && `${sign} ${text}`;
    shown.emit();
  };
  const write = (value: number) => {
    accepted = value;
    written = digits === 'fixed' ? value.toFixed(unit.decimals) : formatAmountInput(value);
    refuse(input, '');
    writeField(input, written);
    renderAmountHint();
  };

  input.addEventListener('input', () => {
    // What the player types himself has no more digits than he sees.
    written = null;
  });
  input.addEventListener('change', () => {
    const why = refusalOf(typedText(input), range);
    if (!why) {
      const value = readNumber(typedText(input));
      write(isBet ? unit.clampMinimumBet(value) : value);
      return typed.emit();
    }
    // A limit that was emptied by mistake goes on to protect. Before a run, an amount stays wrong, and nothing starts with it.
    const isKept = !isBet || isInUse?.();
    if (isKept) write(accepted);
    refuse(input, isKept ? `${why} ${input.value} stays.` : why);
    renderAmountHint();
  });
  unit.changed.listen(() => {
    // Half of "50 USDT", typed before another window chose a currency, must not become 50 BTC.
    endTyping(input);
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
    notes: [unitNote, hint],
    typed,
    shown,
    write,
    get text() {
      return exactText();
    },
  };
}
