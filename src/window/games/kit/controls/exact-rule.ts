import { element } from '../../../dom.ts';
import { createExactResultsPanel, type ExactResultsPanel } from '../../../panels/exact-results.ts';
import { checkBox } from './fields.ts';

export interface ExactRule {
  readonly row: HTMLElement;
  readonly input: HTMLInputElement;
  readonly results: ExactResultsPanel;
  isOn(): boolean;
  /** False: no roll can meet the rule. The wrong field gets the focus. */
  isSound(): boolean;
}

/** "Stop on exact result" with its list of rolls. */
export function createExactRule(boxId: string, firstInputId: string): ExactRule {
  const { row, input } = checkBox(boxId, 'Stop on exact result');
  const results = createExactResultsPanel({ firstInputId });
  input.addEventListener('change', () => {
    results.setEnabled(input.checked);
    if (!input.checked) results.clear();
  });
  return {
    row: element('div', { class: 'dice-stop-row' }, row, results.element),
    input,
    results,
    isOn: () => input.checked,
    isSound: () => !input.checked || results.validate(true),
  };
}
