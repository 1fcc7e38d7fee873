import { trimZeros } from '../../../common/money/decimal.ts';
import { actionButton, element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { showRaise } from '../kit/controls/fields.ts';
import { createScaleButtons } from '../kit/controls/scale-buttons.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { drawChip } from './chip.ts';
import type { Place } from './slip.ts';
import type { TableSlip } from './table-slip.ts';
import { usdText } from './usd.ts';

export interface SlipControls {
  /** These rows replace the amount field of other games. */
  readonly rows: readonly HTMLElement[];
  /** The buttons Undo and Clear. They belong below the table. */
  readonly tools: HTMLElement;
}

/** Creates the chips to choose from, and the total. `id` is the start of all ids, for example "roulette". */
export function createSlipControls<Key extends readonly string[], P extends Place>(
  id: string,
  slip: TableSlip<Key, P>,
  unit: DisplayUnit,
): SlipControls {
  const button = (text: string, title: string, onClick: () => void, name: string) =>
    actionButton(onClick, { class: 'button', title, id: id + name }, text);
  const scale = createScaleButtons('all bets', slip.scale);
  const tools = [
    button('↶ Undo', 'Take back the last change', slip.undo, 'Undo'),
    button('Clear', 'Clear the table', slip.clear, 'Clear'),
  ];
  const chipUsd = element('span', { id: `${id}ChipUsd`, class: 'label' });
  const chipCoin = element('span', { id: `${id}ChipCoin`, class: 'slip-coin number' });
  const strip = element('div', { id: `${id}ChipStrip`, class: 'chip-strip', role: 'group' });
  strip.setAttribute('aria-label', 'Chip values in USD');
  const totalUsd = element('output', { id: `${id}TotalUsd`, class: 'slip-total number' });
  totalUsd.setAttribute('aria-label', 'Total bet in USD');
  const totalCoin = element('span', { id: `${id}TotalCoin`, class: 'slip-coin number' });
  const hint = element('div', { id: `${id}QuoteHint`, class: 'dice-bet-hint slip-hint' });

  const coins = (amount: number | null) =>
    `${amount === null ? '—' : trimZeros(amount.toFixed(8))} ${unit.currency.toUpperCase()}`;

  let shown: readonly number[] = [];
  let choices: readonly HTMLButtonElement[] = [];
  const showChips = () => {
    const values = slip.chips();
    if (String(values) !== String(shown)) {
      shown = values;
      choices = values.map(createChoice);
      walkWithArrows(choices, choices.length);
      strip.replaceChildren(...choices);
    }
    for (const [i, choice] of choices.entries()) {
      choice.setAttribute('aria-pressed', String(values[i] === slip.chip));
      choice.disabled = slip.isLocked;
    }
    chipUsd.textContent = `Chip Value ${slip.chip === null ? '—' : usdText(slip.chip)}`;
    chipCoin.textContent = slip.chip && unit.usdRate ? `≈ ${coins(slip.chip / unit.usdRate)}` : 'USD';
  };
  const createChoice = (usd: number) => {
    const choice = actionButton(
      () => slip.choose(usd),
      { class: 'chip-choice', 'data-usd': usd, title: `${usdText(usd)} USD` },
      drawChip(usd),
    );
    choice.setAttribute('aria-label', `${usdText(usd)} chip`);
    return choice;
  };

  const show = () => {
    const entries = slip.entries();
    const quote = slip.quote();
    showChips();
    const laid = entries.reduce((total, { usd }) => total + usd, 0);
    totalUsd.textContent = usdText(quote.valid ? quote.usd : laid);
    totalCoin.textContent = coins(quote.valid ? quote.amount : null);
    hint.textContent = entries.length > 0 ? quote.error : '';
    const own = quote.valid ? slip.raisedFrom() : null;
    showRaise(hint, own === null ? null : usdText(own));
    for (const button of [...scale, ...tools]) button.disabled = slip.isLocked;
    // During a run, a screen reader would otherwise read the total of every bet aloud.
    totalUsd.ariaLive = slip.isLocked ? 'off' : 'polite';
  };
  slip.changed.listen(show);
  show();

  return {
    rows: [
      element(
        'div',
        { class: 'game-field' },
        element('div', { class: 'slip-caption' }, chipUsd, chipCoin),
        strip,
      ),
      element(
        'div',
        { class: 'game-field' },
        element(
          'div',
          { class: 'slip-caption' },
          element('span', { class: 'label' }, 'Total Bet'),
          totalCoin,
        ),
        element('div', { class: 'slip-row' }, totalUsd, ...scale),
        hint,
      ),
    ],
    tools: element('div', { class: 'slip-tools' }, ...tools),
  };
}
