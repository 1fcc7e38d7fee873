import { LEVELS, type Level } from '../../../../common/choices.ts';
import { textSetting } from '../driver.ts';
import { field, selectInput, wordOptions } from './fields.ts';

export function isLevel(value: unknown): value is Level {
  return LEVELS.some((level) => level === value);
}

export function createLevelSelect(id: string) {
  const select = selectInput(id, wordOptions(LEVELS));
  return {
    select,
    row: field('Difficulty', select),
    setting: textSetting(select),
    /** Null: other code on the page has set an invalid level. */
    level: () => (isLevel(select.value) ? select.value : null),
  };
}
