import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { fieldsOf, type Json } from '../../../common/json.ts';
import { splitUnits } from '../../../common/money/shares.ts';
import { formatAmountInput, withoutNoise } from '../../../common/money/wallet.ts';
import { plural } from '../../../common/plural.ts';
import { element } from '../../dom.ts';
import { writeField } from '../../typing.ts';
import { heldControls, showRaise } from '../kit/controls/fields.ts';
import type { Desk } from '../kit/desk.ts';
import type { Setting } from '../kit/driver.ts';
import {
  keepWorth,
  NO_RATE,
  profitJudge,
  type Stakes,
  strictAmounts,
  toExactStake,
} from '../kit/loops/stakes.ts';
import { nextStake } from '../kit/loops/stop-rules.ts';
import { readWhole } from '../kit/numbers.ts';
import type { Screen } from '../kit/screen.ts';
import type { Wager } from './flight.ts';
import { amountOf, createSlotRow, isRaised, isUnknown, type SlotRow, targetOf } from './slot-row.ts';

/** The bets for one round, each with its own amount and target. */
export interface Slots {
  readonly rows: readonly HTMLElement[];
  readonly stakes: Stakes;
  /** The bets for scripts, with amounts in the bet currency. */
  readonly setting: Setting;
  /** Returns the bets for the next round, or a text that says what is wrong with them. */
  wagers(): readonly Wager[] | string;
  lock(isLocked: boolean): void;
}

const MOST = 100;
export const ADVICE = 'Check the Slide bet amounts and target multipliers.';

export function createSlots(screen: Screen, { unit }: Pick<Desk, 'unit'>): Slots {
  const unitName = element('span', {}, unit.name);
  const head = element(
    'div',
    { class: 'slide-slot label' },
    element('span', {}),
    element('span', {}, 'Amount in ', unitName),
    element('span', {}, 'Target ×'),
  );
  const list = element('div', { id: 'slideSlots', class: 'slide-slots' });
  const add = element('button', { id: 'slideAddBet', type: 'button', class: 'button' }, '+ Add bet');
  const count = element('span', { class: 'label' });
  const total = element('span', { id: 'slideTotal', class: 'number' }, '0');
  /** In narrow windows, the bets are out of view, and only the total is beside the Start button. */
  const raise = element('div', { class: 'dice-bet-hint' });
  const held = heldControls(element('div', {}, head, list), add);
  let slots: readonly SlotRow[] = [];
  /** The player's own rows while a script uses others. */
  let own: readonly SlotRow[] = [];
  /** The rows of a script. Each bet uses them again, because the listeners of new rows would pile up. */
  let scripted: SlotRow[] = [];
  let made = 0;

  function createSlot(base: number | null, target: number): SlotRow {
    made += 1;
    const slot = createSlotRow(unit, `slideBet${made}`, base, target);
    slot.amount.input.ariaDescribedByElements = [unitName, slot.amount.notes[1]!];
    slot.remove.addEventListener('click', () => {
      if (slots.length === 1) return;
      replace(slots.filter((one) => one !== slot));
      add.focus();
    });
    slot.amount.shown.listen(showTotal);
    return slot;
  }

  function replace(next: readonly SlotRow[]): void {
    slots = next;
    list.replaceChildren(...slots.map((slot) => slot.element));
    for (const [i, { element: row, amount, target, remove }] of slots.entries()) {
      row.firstElementChild!.textContent = String(i + 1);
      amount.input.setAttribute('aria-label', `Bet ${i + 1}: amount`);
      target.setAttribute('aria-label', `Bet ${i + 1}: target multiplier`);
      remove.setAttribute('aria-label', `Remove bet ${i + 1}`);
      remove.disabled = slots.length === 1;
    }
    showTotal();
  }

  function totalText(amounts: readonly number[]): string {
    const sum = amounts.reduce((all, typed) => (typed >= 0 ? all + typed : all), 0);
    return `${formatAmountInput(sum)} ${unit.name}`;
  }

  function showTotal(): void {
    const shown = slots.map(({ amount }) => readWhole(amount.entry));
    const raisedFrom = slots.map(({ amount }) => amount.raisedFrom);
    count.textContent = `${slots.length} ${plural(slots.length, 'bet')} a round`;
    total.textContent = totalText(shown);
    const isSame = raisedFrom.every((from) => from === null);
    showRaise(raise, isSame ? null : totalText(shown.map((amount, i) => raisedFrom[i] ?? amount)));
  }

  function wagers(): readonly Wager[] | string {
    if (slots.length > MOST) return `Use between 1 and ${MOST} bets per Slide batch.`;
    const all: Wager[] = [];
    for (const slot of slots) {
      const typed = amountOf(slot);
      const cashoutAt = targetOf(slot);
      if (!(typed >= 0 && cashoutAt >= LOWEST_CASHOUT)) return ADVICE;
      if (isUnknown(slot)) return NO_RATE;
      const named = slot.named?.currency === unit.currency ? slot.named.amount : null;
      const amount = named ?? toExactStake(typed, unit);
      if (typeof amount !== 'number') return amount.why ?? ADVICE;
      all.push({ amount, cashoutAt });
    }
    return all;
  }

  const write = (slot: SlotRow, typed: number) => {
    slot.named = null;
    slot.amount.move(unit.clampMinimumBet(typed));
  };

  const followers = () => [...new Set([...slots, ...own])];
  keepWorth(unit, screen, () => followers().map(({ amount }) => amount), readWhole);
  unit.changed.listen((convert) => {
    for (const slot of followers()) {
      const worth = slot.base && convert(slot.base);
      slot.base = worth && unit.clampMinimumBet(worth);
    }
    unitName.textContent = unit.name;
    showTotal();
  });
  add.addEventListener('click', () => {
    const last = slots.at(-1)!;
    replace([...slots, createSlot(isUnknown(last) ? null : amountOf(last) || 0, targetOf(last) || 2)]);
  });
  replace([createSlot(0, 2)]);

  return {
    rows: [held, element('div', { class: 'slide-total' }, count, total, raise)],
    wagers,
    lock(isLocked) {
      held.disabled = isLocked;
    },
    setting: {
      read() {
        // Returns a script's own amounts unchanged, whatever display unit the player has chosen.
        const named = slots.flatMap((slot) =>
          slot.named ? { amount: slot.named.amount, multiplier: targetOf(slot) } : [],
        );
        if (named.length === slots.length) return named;
        const now = wagers();
        if (typeof now === 'string') return null;
        return now.map(({ amount, cashoutAt }) => ({ amount, multiplier: cashoutAt }));
      },
      write(value) {
        const bets = readBets(value);
        const { currency } = unit;
        const typed = bets?.map(({ amount }) => unit.toDisplay(amount, currency));
        if (!bets || !typed?.every((one) => one !== null)) return;
        while (scripted.length < bets.length) scripted.push(createSlot(0, LOWEST_CASHOUT));
        for (const [i, { amount, multiplier }] of bets.entries()) {
          const slot = scripted[i]!;
          slot.amount.write(typed[i]!);
          writeField(slot.target, String(multiplier));
          slot.base = typed[i]!;
          slot.named = { amount, currency };
        }
        replace(scripted.slice(0, bets.length));
      },
      keep() {
        own = slots;
        scripted = [];
        return () => {
          replace(own);
          own = [];
        };
      },
    },
    stakes: {
      begin() {
        if (slots.some(isUnknown)) return { why: 'Enter an amount.' };
        const now = wagers();
        if (typeof now === 'string') return { why: now };
        for (const slot of slots) slot.base = amountOf(slot);
        return null;
      },
      next() {
        const now = wagers();
        return typeof now === 'string' ? { why: now } : totalOf(now);
      },
      reset() {
        for (const slot of slots) if (isRaised(slot)) write(slot, slot.base!);
      },
      step(side) {
        const step = strictAmounts.readStep(screen.advanced.step(side));
        for (const slot of slots) {
          if (slot.base !== null) write(slot, nextStake(slot.base, amountOf(slot), step));
        }
        return null;
      },
      judge: () => profitJudge(unit, screen.advanced, readWhole),
      isMoved: () => slots.some(isRaised),
    },
  };
}

export function readBets(
  value: Json,
): readonly { readonly amount: number; readonly multiplier: number }[] | null {
  const bets = (Array.isArray(value) ? value : []).flatMap((bet: unknown) => {
    const { amount, multiplier } = fieldsOf(bet);
    const isSound = Number(amount) >= 0 && Number(multiplier) >= LOWEST_CASHOUT;
    return isSound ? { amount: Number(amount), multiplier: Number(multiplier) } : [];
  });
  return Array.isArray(value) && bets.length > 0 && bets.length === value.length ? bets : null;
}

const totalOf = (wagers: readonly Wager[]) =>
  withoutNoise(wagers.reduce((sum, { amount }) => sum + amount, 0));

/** Changes the total and keeps the proportions: scripts and challenges set the stake of a whole round. */
export function shareOut(wagers: readonly Wager[], total: number, precision: number): readonly Wager[] {
  if (total === totalOf(wagers)) return wagers;
  const scale = 10 ** precision;
  const units = (amount: number) => BigInt(Math.round(amount * scale));
  const weights = wagers.map(({ amount }) => units(amount));
  const shares = splitUnits(units(total), weights.some(Boolean) ? weights : weights.map(() => 1n));
  return wagers.map((wager, i) => ({ ...wager, amount: Number(shares[i]) / scale }));
}
