import { element } from '../../dom.ts';
import { followNumber, isFieldRefused, refuse } from '../../typing.ts';
import { field, selectInput } from '../kit/controls/fields.ts';
import { numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { createRangeBoard, type RangeBoard } from './board.ts';
import {
  analyze,
  defaults,
  MODE_LABELS,
  MODES,
  type PrimediceAnalysis,
  targetsOf,
  withChance,
  withMultiplier,
} from './model.ts';

export interface Ranges {
  readonly stage: readonly HTMLElement[];
  readonly controls: readonly HTMLElement[];
  readonly settings: Readonly<Record<string, Setting>>;
  /** Returns the ranges of the next bet. Null: a field contains something that can't be played. */
  read(): PrimediceAnalysis | null;
  readonly showRoll: RangeBoard['showRoll'];
}

/** The ranges of the next bet, on the board and in fields. Each change updates all of them. */
export function createRanges(): Ranges {
  const board = createRangeBoard();
  const mode = selectInput(
    'pdMode',
    MODES.map((one) => [one, MODE_LABELS[one]]),
  );
  const modeButtons = MODES.map((one) =>
    element('button', { type: 'button', class: 'pd-mode-button', 'data-condition': one }, MODE_LABELS[one]),
  );
  const targets = [1, 2, 3, 4].map((number) => decimalInput(`pdTarget${number}`, `Target ${number}`));
  const targetFields = element('div', { class: 'pd-target-fields' }, ...targets);
  const targetsCaption = element('span', { class: 'label' });
  const multiplier = decimalInput('pdMultiplier');
  const chance = decimalInput('pdChance');
  const target = decimalInput('pdTarget');
  const inputs = [...targets, multiplier, chance, target];
  let range: PrimediceAnalysis;

  /** Returns false and changes nothing if the ranges can't be played. */
  function show(config: unknown): boolean {
    const next = analyze(config);
    if (!next) return false;
    range = next;
    const { condition, target1, target2, target3, target4 } = range;
    mode.value = condition;
    targetsCaption.textContent = MODE_LABELS[condition];
    for (const button of modeButtons) {
      const isSelected = button.dataset.condition === condition;
      button.classList.toggle('selected', isSelected);
      button.setAttribute('aria-pressed', String(isSelected));
    }
    for (const [i, value] of [target1, target2, target3, target4].entries()) {
      const input = targets[i]!;
      input.hidden = input.disabled = value === null;
      input.value = value?.toFixed(2) ?? '';
    }
    multiplier.value = target.value = String(range.multiplier);
    chance.value = range.chance.toFixed(4);
    for (const input of inputs) refuse(input, '');
    board.show(range);
    return true;
  }

  function typedTargets(): unknown {
    const typed = targetsOf(range).map((_, i) => targets[i]!.value);
    const [target1, target2, target3, target4] = typed;
    return { condition: mode.value, target1, target2, target3, target4 };
  }

  const onEdit = (input: HTMLInputElement, read: () => unknown) =>
    input.addEventListener('change', () => {
      if (!show(read())) refuse(input, 'There is no valid range for this value.');
    });
  for (const input of targets) onEdit(input, typedTargets);
  for (const input of [multiplier, target]) onEdit(input, () => withMultiplier(range, input.value));
  onEdit(chance, () => withChance(range, chance.value));
  mode.addEventListener('change', () => show(defaults(mode.value)));
  for (const button of modeButtons) {
    button.addEventListener('click', () => {
      mode.value = button.dataset.condition!;
      mode.dispatchEvent(new Event('change', { bubbles: true }));
    });
  }
  board.moved.listen(show);
  show(defaults());

  return {
    stage: [
      board.element,
      element(
        'div',
        { class: 'pd-settings' },
        element('div', { class: 'segmented', role: 'group', 'aria-label': 'Condition' }, ...modeButtons),
        element(
          'div',
          { class: 'pd-math-fields' },
          element('div', { class: 'game-field' }, targetsCaption, targetFields),
          field('Multiplier', multiplier),
          field('Win Chance %', chance),
        ),
      ),
    ],
    controls: [field('Condition', mode), field('Target', target)],
    settings: {
      condition: textSetting(mode),
      ...Object.fromEntries(targets.map((input, i) => [`target${i + 1}`, numberSetting(input)])),
      multiplier: numberSetting(target),
    },
    read: () => (inputs.some(isFieldRefused) ? null : range),
    showRoll: board.showRoll,
  };
}

function decimalInput(id: string, label?: string): HTMLInputElement {
  const input = element('input', {
    id,
    type: 'text',
    class: 'input number',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': label,
  });
  followNumber(input);
  return input;
}
