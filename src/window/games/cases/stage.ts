import type { Level } from '../../../common/choices.ts';
import { element } from '../../dom.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { createMultiplierChips, type MultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createTotal } from '../kit/total.ts';
import { createCaseBelt } from './belt.ts';
import { lookOf, ODDS, palette } from './model.ts';

export interface CasesStage {
  readonly elements: readonly HTMLElement[];
  /** Shows the multipliers of a level and their chances. */
  reset(level: Level): void;
  open(level: Level, multiplier: number): void;
}

export function createCasesStage(stop: MultiplierStop, summary: HTMLElement): CasesStage {
  const total = createTotal('casesTotal');
  const belt = createCaseBelt();
  const board = element(
    'div',
    { id: 'casesBoard', class: 'cases-board', role: 'img' },
    belt.element,
    total.element,
  );
  const chips = createMultiplierChips(stop, {
    id: 'casesOdds',
    label: 'Multiplier chances',
    chipClass: 'cases-odd',
  });
  // Names the two lines of all chips.
  const captions = element('div', { class: 'cases-captions' }, 'Multiplier', element('span', {}, 'Chance'));

  return {
    elements: [board, chips.element],
    reset(level) {
      summary.textContent = capitalize(level);
      chips.show(
        ODDS[level].map(({ multiplier, color, chance }) => ({
          multiplier,
          color: palette[color],
          more: `${chance}%`,
        })),
      );
      chips.element.prepend(captions);
      belt.close();
      total.reset();
      board.setAttribute('aria-label', 'Cases, waiting for a result');
    },
    open(level, multiplier) {
      const look = lookOf(level, multiplier);
      const text = formatTimes(multiplier);
      summary.textContent = capitalize(level);
      total.show(multiplier, belt.open(look));
      board.setAttribute('aria-label', `Cases, ${capitalize(level)}, ${text}`);
    },
  };
}
