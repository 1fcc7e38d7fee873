import { resolveAmount } from '../../common/money/stake.ts';
import { formatAmountInput, stakeContext } from '../../common/money/wallet.ts';
import { element } from '../dom.ts';
import { field, type NumberOptions, numberInput } from '../games/kit/controls/fields.ts';
import { readWhole } from '../games/kit/numbers.ts';
import { endTyping, refuse, typedText, writeField } from '../typing.ts';
import { displayCurrency } from '../wallet/unit.ts';
import type { SportsSettings } from './copier.ts';
import { normalizeConfig, SPORTS } from './rules.ts';
import { amountText, type SportsWallet } from './stake.ts';

export interface RulesPanel {
  readonly element: HTMLElement;
  readonly start: HTMLButtonElement;
  /** Returns the current settings, which may be invalid. */
  read(): SportsSettings;
  setWallet(wallet: SportsWallet): void;
  setAmount(amount: number): void;
  lock(isLocked: boolean): void;
}

/** Creates the player's rules, the Start button and the balance. */
export function createRulesPanel(settings: SportsSettings, onChange: () => void): RulesPanel {
  const number = (key: NumberKey, options: NumberOptions) =>
    numberInput({ value: formatAmountInput(settings[key]), ...options });
  const notBelow =
    (key: NumberKey) =>
    (most: number): string =>
      most < value(key) ? 'This is below the minimum.' : '';
  let currency = '';
  const inputs = {
    amount: number('amount', { min: 0, step: '0.00000001', currency: () => currency }),
    minOdds: number('minOdds', { min: 1.001, step: 0.001 }),
    maxOdds: number('maxOdds', { min: 1.001, step: 0.001, refusal: notBelow('minOdds') }),
    delaySeconds: number('delaySeconds', { min: 0, max: 3600, step: 0.1 }),
    minOutcomes: number('minOutcomes', { min: 2, max: 20, step: 1 }),
    maxOutcomes: number('maxOutcomes', { min: 2, max: 20, step: 1, refusal: notBelow('minOutcomes') }),
  };
  /** Lets a field check its value again, because another field has changed. */
  const check = (input: HTMLInputElement) => input.dispatchEvent(new Event('change'));
  inputs.minOdds.addEventListener('change', () => check(inputs.maxOdds));
  inputs.minOutcomes.addEventListener('change', () => check(inputs.maxOutcomes));
  // The visible caption is only "Maximum".
  inputs.maxOdds.ariaLabel = 'Maximum odds';
  const liveOnly = switchRow('Live events only', 'Only bets on events that have begun.', settings.liveOnly);
  const multiOutcome = switchRow(
    'Multiple selections only',
    'Off: only bets with a single selection.',
    settings.multiOutcome,
  );
  const sports = Object.entries(SPORTS).map(([slug, name]) => {
    const checked = settings.excludedSports.includes(slug);
    const input = element('input', {
      type: 'checkbox',
      value: slug,
      checked,
      'aria-label': `Exclude ${name}`,
    });
    return { input, row: element('label', { class: 'dice-checkbox' }, input, name) };
  });

  const unit = element('span', { class: 'amount-unit' });
  const hint = element('div', { class: 'dice-bet-hint' }, 'Use the selected wallet currency.');
  const amountRow = field('Bet Amount', inputs.amount, unit, hint);
  amountRow.classList.add('next-bet');
  const counts = pair(
    field('Minimum selections', inputs.minOutcomes),
    field('Maximum selections', inputs.maxOutcomes),
  );
  const excluded = element('span', { class: 'sports-exclusion-count' });
  const start = element('button', {
    class: 'dice-start-button sports-start',
    type: 'button',
    'data-begins': true,
  });
  const available = element('strong', { class: 'number' }, '—');

  const rules = element(
    'fieldset',
    { class: 'sports-rules' },
    element(
      'header',
      {},
      element('h2', {}, 'Copy settings'),
      element('p', { class: 'muted' }, 'Which bets of other players are copied.'),
    ),
    amountRow,
    element(
      'div',
      {},
      pair(field('Minimum odds', inputs.minOdds), field('Maximum', inputs.maxOdds)),
      note('Only bets within this decimal odds range qualify.'),
    ),
    field(
      'Delay',
      inputs.delaySeconds,
      element('span', { class: 'amount-unit' }, 'seconds'),
      note('Wait before placing a qualifying copy.'),
    ),
    liveOnly.row,
    multiOutcome.row,
    counts,
    element(
      'details',
      { class: 'sports-exclusions' },
      element('summary', {}, 'Excluded sports', excluded),
      element('div', {}, ...sports.map(({ row }) => row)),
    ),
  );

  const value = (key: NumberKey) => readWhole(typedText(inputs[key]));
  const refresh = () => {
    const isMulti = multiOutcome.input.checked;
    // Hidden fields must be valid, because the player couldn't correct them.
    if (!isMulti && !areCounts(value('minOutcomes'), value('maxOutcomes'))) {
      for (const key of ['minOutcomes', 'maxOutcomes'] as const) {
        writeField(inputs[key], String(settings[key]));
      }
      check(inputs.minOutcomes);
    }
    counts.hidden = !isMulti;
    inputs.minOutcomes.disabled = inputs.maxOutcomes.disabled = !isMulti;
    const chosen = sports.filter(({ input }) => input.checked).length;
    excluded.textContent = chosen ? `${chosen} excluded` : 'None';
  };
  rules.addEventListener('change', () => {
    refresh();
    onChange();
  });
  refresh();

  return {
    element: element(
      'section',
      { class: 'originals-card originals-controls' },
      rules,
      start,
      element('div', { class: 'sports-wallet' }, element('span', { class: 'label' }, 'Available'), available),
    ),
    start,
    read: () => ({
      amount: value('amount'),
      minOdds: value('minOdds'),
      maxOdds: value('maxOdds'),
      delaySeconds: value('delaySeconds'),
      liveOnly: liveOnly.input.checked,
      multiOutcome: multiOutcome.input.checked,
      minOutcomes: value('minOutcomes'),
      maxOutcomes: value('maxOutcomes'),
      excludedSports: sports.filter(({ input }) => input.checked).map(({ input }) => input.value),
    }),
    setWallet(wallet) {
      const isOther = currency !== displayCurrency(wallet);
      currency = displayCurrency(wallet);
      // As in the games: half of a typed "50 DOGE" must not become 50 BTC.
      if (isOther) endTyping(inputs.amount);
      const { precision } = resolveAmount(0, stakeContext(wallet));
      unit.textContent = currency;
      hint.textContent = `Each copy stakes this amount of ${currency}.`;
      inputs.amount.step = wallet.displayFiat ? '0.01' : (10 ** -precision).toFixed(precision);
      available.textContent = wallet.amount === null ? '—' : amountText(wallet.amount, wallet);
    },
    setAmount(amount) {
      refuse(inputs.amount, '');
      writeField(inputs.amount, formatAmountInput(amount));
    },
    lock(isLocked) {
      rules.disabled = isLocked;
    },
  };
}

type NumberKey = {
  [Key in keyof SportsSettings]: SportsSettings[Key] extends number ? Key : never;
}[keyof SportsSettings];

/** Whether these two numbers are a valid range. */
function areCounts(minOutcomes: number, maxOutcomes: number): boolean {
  try {
    return Boolean(normalizeConfig({ minOutcomes, maxOutcomes }));
  } catch {
    return false;
  }
}

const pair = (...fields: readonly HTMLElement[]) => element('div', { class: 'sports-pair' }, ...fields);
const note = (text: string) => element('div', { class: 'dice-bet-hint' }, text);

function switchRow(caption: string, about: string, checked: boolean) {
  const input = element('input', { type: 'checkbox', class: 'switch', role: 'switch', checked });
  const text = element('span', {}, caption, element('small', {}, about));
  return { input, row: element('label', { class: 'sports-switch' }, text, input) };
}
