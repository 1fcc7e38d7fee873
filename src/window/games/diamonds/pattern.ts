import { actionButton, element } from '../../dom.ts';
import { checkBox, field, selectInput } from '../kit/controls/fields.ts';
import { checkSetting, type Setting, textSetting } from '../kit/driver.ts';
import { drawGem } from './gem.ts';
import { GEMS, type Gem, isGem, MODES, type Mode, matchesPattern } from './model.ts';
import { createGemPicker } from './picker.ts';

export interface PatternControls {
  readonly rows: readonly HTMLElement[];
  readonly settings: Readonly<Record<string, Setting>>;
  isOn(): boolean;
  matches(hand: readonly string[]): boolean;
}

/** The controls of the stop rule for a certain hand. */
export function createPatternControls(): PatternControls {
  const box = checkBox('usePatternCheck', 'Stop on color pattern');
  const mode = selectInput('diamondsPatternMode', Object.entries(MODES));
  const description = element('div', { class: 'diamonds-pattern-text muted' });
  let pattern: readonly Gem[] = ['yellow', 'green', 'blue', 'green', 'green'];
  const picker = createGemPicker((gem, place) => {
    pattern = pattern.with(place, gem);
    show();
  });
  const slots = pattern.map((_, place) => {
    const slot = actionButton(() => picker.open(slot, place, pattern[place]!), {
      class: 'diamond-slot diamonds-color-slot',
      'data-index': place,
    });
    return slot;
  });
  const grid = element(
    'div',
    { class: 'diamonds-pattern', role: 'group', 'aria-label': 'Pattern' },
    ...slots,
  );
  const choice = element(
    'div',
    { class: 'diamonds-pattern-choice' },
    field('Match', mode),
    grid,
    description,
  );

  const show = () => {
    const isOneColour = mode.value === 'sameColor';
    choice.hidden = !box.input.checked;
    grid.hidden = isOneColour;
    if (choice.hidden || grid.hidden) picker.close();
    for (const [place, slot] of slots.entries()) {
      const gem = pattern[place]!;
      if (slot.dataset.color === gem) continue;
      slot.dataset.color = gem;
      slot.title = GEMS[gem];
      slot.setAttribute('aria-label', `${GEMS[gem]}, gem ${place + 1}`);
      slot.replaceChildren(drawGem(gem));
    }
    const labels = pattern.map((gem) => GEMS[gem]).join(', ');
    description.textContent = isOneColour
      ? 'All five diamonds in one color'
      : `${mode.value === 'counts' ? 'Colors' : 'Pattern'}: ${labels}`;
  };
  for (const control of [box.input, mode]) control.addEventListener('change', show);
  show();

  return {
    rows: [box.row, choice],
    settings: {
      stopPattern: checkSetting(box.input),
      patternMode: textSetting(mode),
      pattern: {
        read: () => pattern,
        write(value) {
          if (!Array.isArray(value) || value.length !== pattern.length || !value.every(isGem)) return;
          pattern = value;
          show();
        },
      },
    },
    isOn: () => box.input.checked,
    matches: (hand) => matchesPattern(hand, pattern, mode.value as Mode),
  };
}
