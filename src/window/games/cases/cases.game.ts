import type { Level } from '../../../common/choices.ts';
import { fieldsOf } from '../../../common/json.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { createLevelSelect } from '../kit/controls/levels.ts';
import { createMultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes, isSoundRule, type MultiplierRule, meetsRule } from '../kit/multipliers.ts';
import { lookOf, palette } from './model.ts';
import { createCasesStage } from './stage.ts';

interface CasesChoices {
  readonly level: Level;
  readonly stopRule: MultiplierRule;
}

interface CasesResult extends Outcome, CasesChoices {
  readonly isTargetHit: boolean;
}

export const game = strictGame<CasesChoices, CasesResult>({
  id: 'cases',
  columns: ['BetId', 'Difficulty', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'cases-results-grid',
  advice: 'Check amount, difficulty and stop settings.',

  build(screen, { unit }) {
    const difficulty = createLevelSelect('casesDifficulty');
    const stop = createMultiplierStop({
      ids: { target: 'casesTarget', exact: 'casesStopExact', minimum: 'casesStopTarget' },
    });
    const stage = createCasesStage(stop, screen.summary);
    screen.history.element.ariaLabel = 'Recent multipliers';
    screen.stage.classList.add('cases-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(difficulty.row);
    screen.addStopRule(...stop.rows);
    const reset = () => stage.reset(difficulty.level() ?? 'easy');
    difficulty.select.addEventListener('change', reset);
    reset();

    return {
      settings: { difficulty: difficulty.setting, ...stop.settings },
      choices() {
        const level = difficulty.level();
        const stopRule = stop.rule();
        return level && isSoundRule(stopRule) ? { level, stopRule } : null;
      },
      request: ({ level }, { amount, currency, identifier }) => ({
        amount,
        currency,
        difficulty: level,
        identifier,
      }),
      read(bet, basics, { level, stopRule }) {
        const { difficulty, ...drawn } = fieldsOf(bet.state);
        if (difficulty !== level || normalizeCurrency(bet.currency) !== basics.currency) return null;
        if (!Object.values(drawn).some((value) => typeof value === 'number' && value >= 0)) {
          throw new Error('the casino’s answer does not say which case was drawn.');
        }
        return {
          ...basics,
          level,
          stopRule,
          side: basics.multiplier >= 1 ? 'win' : 'loss',
          isTargetHit: meetsRule(basics.multiplier, stopRule),
        };
      },
      row({ amount, payout, currency, multiplier, level }) {
        const { color } = lookOf(level, multiplier);
        const multiplierCell = element('span', { class: 'cases-multiplier' }, formatTimes(multiplier));
        multiplierCell.style.setProperty('--case-color', palette[color]);
        return [
          capitalize(level),
          multiplierCell,
          unit.formatMoneyCell(amount, currency),
          unit.formatMoneyCell(payout, currency),
        ];
      },
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule.mode !== '', matched: isTargetHit }),
      draw: ({ level, multiplier }) => stage.open(level, multiplier),
    };
  },
});
