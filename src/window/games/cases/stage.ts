import type { Level } from '../../../common/scripts/choices.ts';
import { element } from '../../dom.ts';
import { levelName } from '../kit/levels.ts';
import { arrive } from '../kit/motion.ts';
import { createMultiplierChips, type MultiplierStop } from '../kit/multiplier-stop.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import { createCaseBelt } from './belt.ts';
import { lookOf, ODDS, palette } from './model.ts';

export interface CasesStage {
  readonly elements: readonly HTMLElement[];
  /** Shows what the cases of a level may hold. */
  rest(level: Level): void;
  open(level: Level, multiplier: number): void;
}

/** The belt of cases between the last results and the chances. */
export function createCasesStage(stop: MultiplierStop): CasesStage {
  const history = createRollHistory();
  history.element.id = 'casesRollHistory';
  const summary = element('div', { id: 'casesSummary', class: 'muted' });
  const total = element('div', { id: 'casesTotal', class: 'cases-token number' });
  const belt = createCaseBelt();
  const board = element('div', { id: 'casesBoard', class: 'cases-board', role: 'img' }, belt.element, total);
  const chips = createMultiplierChips(stop, {
    id: 'casesOdds',
    label: 'Multiplier chances',
    chipClass: 'cases-odd',
  });

  return {
    elements: [history.element, summary, board, chips.element],
    rest(level) {
      summary.textContent = levelName(level);
      chips.show(
        ODDS[level].map(({ multiplier, color, tier, chance }) => ({
          multiplier,
          color: palette[color],
          more: `${chance}%`,
          data: { 'data-color': color, 'data-tier': tier, 'data-chance': chance },
        })),
      );
      belt.rest();
      total.textContent = '—';
      total.style.removeProperty('--case-color');
      board.setAttribute('aria-label', 'Cases, waiting for a result');
    },
    open(level, multiplier) {
      const look = lookOf(level, multiplier);
      const text = formatTimes(multiplier);
      summary.textContent = levelName(level);
      const duration = belt.open(look);
      total.textContent = text;
      total.style.setProperty('--case-color', palette[look.color]);
      arrive(total, { opacity: [0, 0, 1], scale: [0.6, 0.6, 1], offset: [0, 0.72, 1] }, duration);
      board.setAttribute('aria-label', `Cases, ${levelName(level)}, ${text}`);
      const pill = history.add(text, multiplier === 1 ? null : multiplier > 1);
      pill.classList.add('cases-roll-pill');
      pill.style.setProperty('--case-color', palette[look.color]);
    },
  };
}
