import { LEVELS, type Level } from '../../../common/choices.ts';
import { textSetting } from './driver.ts';
import { capitalize, field, selectInput } from './fields.ts';

export function isLevel(value: unknown): value is Level {
  return LEVELS.some((level) => level === value);
}

export const levelName = (level: Level) => capitalize(level);

/** The choice of how hard a game is. */
export function createLevelSelect(id: string) {
  const select = selectInput(
    id,
    LEVELS.map((level) => [level, levelName(level)]),
  );
  return {
    select,
    row: field('Difficulty', select),
    setting: textSetting(select),
    /** Null when another part of the page has written what is no level. */
    level: () => (isLevel(select.value) ? select.value : null),
  };
}
