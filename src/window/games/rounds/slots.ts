import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { fieldsOf, type Json } from '../../../common/json.ts';
import { splitUnits } from '../../../common/money/shares.ts';
import { formatAmountInput, withoutNoise } from '../../../common/money/wallet.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { type AmountField, amountField } from '../kit/controls/amount-field.ts';
import { heldControls, numberInput } from '../kit/controls/fields.ts';
import type { Desk } from '../kit/desk.ts';
import type { Setting } from '../kit/driver.ts';
import { keepWorth, profitJudge, type Stakes, strictAmounts, toExactStake } from '../kit/loops/stakes.ts';
import { nextStake } from '../kit/loops/stop-rules.ts';
import { readWhole } from '../kit/numbers.ts';
import type { Screen } from '../kit/screen.ts';
import type { Wager } from './flight.ts';

/** The bets that one round places, each with an amount and a target of its own. */
export interface Slots {
  readonly rows: readonly HTMLElement[];
  readonly stakes: Stakes;
  /** The bets as scripts name them, in the bet currency. */
  readonly setting: Setting;
  /** What the next round places, or what is wrong with it. */
  wagers(): readonly Wager[] | string;
  lock(isLocked: boolean): void;
}

interface SlotRow {
  readonly element: HTMLElement;
  readonly amount: AmountField;
  readonly target: HTMLInputElement;
  readonly remove: HTMLButtonElement;
  /** What a reset returns to, in the display unit. */
  base: number;
  /** The amount in the bet currency as a script has named it, as long as nobody changes it. */
  exact: number | null;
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
  const held = heldControls(element('div', {}, head, list), add);
  let slots: SlotRow[] = [];
  let made = 0;

  const read = (slot: SlotRow) => readWhole(slot.amount.text);
  const isRaised = (slot: SlotRow) => read(slot) !== slot.base;
  const targetOf = ({ target }: SlotRow) => readWhole(typedText(target));

  function createSlot(typed: number, target: number): SlotRow {
    made += 1;
    const name = `slideBet${made}`;
    const amount = amountField(unit, {
      id: `${name}Amount`,
      value: typed,
      sign: '~',
      isWhole: true,
      isBet: true,
    });
    const aim = numberInput({ id: `${name}Target`, min: LOWEST_CASHOUT, step: 0.01, value: target });
    const remove = element('button', { type: 'button', class: 'button', title: 'Remove this bet' }, '×');
    const number = element('span', { class: 'slide-slot-number number' });
    const row = element(
      'div',
      { class: 'game-field slide-slot' },
      number,
      amount.input,
      aim,
      remove,
      amount.notes[1]!,
    );
    amount.input.ariaDescribedByElements = [unitName, amount.notes[1]!];
    amount.write(typed);
    const slot: SlotRow = { element: row, amount, target: aim, remove, base: typed, exact: null };
    remove.addEventListener('click', () => {
      if (slots.length === 1) return;
      replace(slots.filter((one) => one !== slot));
      add.focus();
    });
    amount.typed.listen(() => {
      slot.exact = null;
      slot.base = read(slot);
    });
    amount.shown.listen(showTotal);
    return slot;
  }

  function replace(next: SlotRow[]): void {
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

  function showTotal(): void {
    const sum = slots.map(read).reduce((all, typed) => (typed >= 0 ? all + typed : all), 0);
    count.textContent = slots.length === 1 ? '1 bet a round' : `${slots.length} bets a round`;
    total.textContent = `${formatAmountInput(sum)} ${unit.name}`;
  }

  function wagers(): readonly Wager[] | string {
    if (slots.length > MOST) return `Use between 1 and ${MOST} bets per Slide batch.`;
    const all: Wager[] = [];
    for (const slot of slots) {
      const typed = read(slot);
      const cashoutAt = targetOf(slot);
      if (!(typed >= 0 && cashoutAt >= LOWEST_CASHOUT)) return ADVICE;
      const amount = slot.exact ?? toExactStake(typed, unit);
      if (typeof amount !== 'number') return amount.why ?? ADVICE;
      all.push({ amount, cashoutAt });
    }
    return all;
  }

  const write = (slot: SlotRow, typed: number) => {
    slot.exact = null;
    slot.amount.write(unit.clampMinimumBet(typed));
  };

  keepWorth(unit, screen, () => slots.map(({ amount }) => amount), readWhole);
  unit.changed.listen((convert) => {
    for (const slot of slots) {
      slot.exact = null;
      slot.base = unit.clampMinimumBet(convert(slot.base) ?? 0);
    }
    unitName.textContent = unit.name;
    showTotal();
  });
  add.addEventListener('click', () => {
    const last = slots.at(-1)!;
    replace([...slots, createSlot(read(last) || 0, targetOf(last) || 2)]);
  });
  replace([createSlot(0, 2)]);

  return {
    rows: [held, element('div', { class: 'slide-total' }, count, total)],
    wagers,
    lock(isLocked) {
      held.disabled = isLocked;
    },
    setting: {
      read() {
        const now = wagers();
        if (typeof now === 'string') return null;
        return now.map(({ amount, cashoutAt }) => ({ amount, multiplier: cashoutAt }));
      },
      write(value) {
        const bets = readBets(value);
        const typed = bets?.map(({ amount }) => unit.toDisplay(amount, unit.currency));
        if (!bets || !typed?.every((one) => one !== null)) return;
        replace(
          bets.map(({ amount, multiplier }, i) =>
            Object.assign(createSlot(typed[i]!, multiplier), { exact: amount }),
          ),
        );
      },
    },
    stakes: {
      begin() {
        const now = wagers();
        if (typeof now === 'string') return { why: now };
        for (const slot of slots) slot.base = read(slot);
        return null;
      },
      next() {
        const now = wagers();
        return typeof now === 'string' ? { why: now } : totalOf(now);
      },
      reset() {
        for (const slot of slots) if (isRaised(slot)) write(slot, slot.base);
      },
      step({ side }) {
        if (side === 'tie') return null;
        const step = strictAmounts.readStep(screen.advanced.step(side));
        for (const slot of slots) write(slot, nextStake(slot.base, read(slot), step));
        return null;
      },
      judge: () => profitJudge(unit, screen.advanced, readWhole),
      raised: () => (slots.some(isRaised) ? total.textContent : null),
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

/** The same bets at another total, each in its proportion: a script or a challenge run names the whole stake. */
export function shareOut(wagers: readonly Wager[], total: number, precision: number): readonly Wager[] {
  if (total === totalOf(wagers)) return wagers;
  const scale = 10 ** precision;
  const units = (amount: number) => BigInt(Math.round(amount * scale));
  const weights = wagers.map(({ amount }) => units(amount));
  const shares = splitUnits(units(total), weights.some(Boolean) ? weights : weights.map(() => 1n));
  return wagers.map((wager, i) => ({ ...wager, amount: Number(shares[i]) / scale }));
}
