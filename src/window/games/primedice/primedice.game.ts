import { fieldsOf } from '../../../common/json.ts';
import { outcomeOf } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { createExactRule } from '../kit/controls/exact-rule.ts';
import { checkBox } from '../kit/controls/fields.ts';
import { checkSetting } from '../kit/driver.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { allRules } from '../kit/loops/stop-rules.ts';
import {
  MODE_LABELS,
  normalize,
  type PrimediceAnalysis,
  type PrimediceConfig,
  paysAtLeast,
  primediceModel,
  toCents,
} from './model.ts';
import { createRanges } from './ranges.ts';

/** The player's choices when the bet was sent, with the stop rules. */
interface PrimediceChoices {
  readonly range: PrimediceAnalysis;
  readonly stopsOnTarget: boolean;
  /** In hundredths. Null: the player has not turned this stop rule on. */
  readonly exactRolls: readonly (number | null)[] | null;
}

interface PrimediceResult extends Outcome {
  readonly roll: number;
  /** The ranges that the casino has settled. */
  readonly config: PrimediceConfig;
  readonly isTargetHit: boolean;
  readonly isExactHit: boolean;
}

globalThis.VornPrimediceModel = primediceModel;

export const game = strictGame<PrimediceChoices, PrimediceResult>({
  id: 'primedice',
  columns: ['BetId', 'Condition', 'Ranges', 'Roll', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'pd-results-grid',
  amount: { id: 'pdAmount' },
  advice: 'Check amount, ranges and exact results.',

  build(screen, { unit }) {
    const ranges = createRanges();
    screen.stage.append(...ranges.stage);

    const stopOnTarget = checkBox('pdStopTarget', 'Stop on target multiplier');
    const exact = createExactRule('pdStopExact', 'pdExactResult');
    screen.addControl(...ranges.controls);
    screen.addStopRule(stopOnTarget.row, exact.row);

    return {
      settings: {
        ...ranges.settings,
        stopOnTarget: checkSetting(stopOnTarget.input),
        stopOnExact: checkSetting(exact.input),
      },
      choices() {
        const range = ranges.read();
        if (!range || !exact.isSound()) return null;
        return {
          range,
          stopsOnTarget: stopOnTarget.input.checked,
          exactRolls: exact.isOn() ? (exact.results.getValues() ?? []).map(toCents) : null,
        };
      },
      request: ({ range: { config } }, { identifier, amount, currency }) => ({
        ...config,
        identifier,
        amount,
        currency,
      }),
      read(bet, basics, { range, exactRolls }) {
        const config = normalize(bet.state);
        const roll = toCents(fieldsOf(bet.state).result);
        if (!config || roll === null) return null;
        return {
          ...basics,
          roll: roll / 100,
          config,
          side: basics.multiplier > 0 ? 'win' : 'loss',
          isTargetHit: paysAtLeast(basics.multiplier, range),
          isExactHit: exactRolls?.includes(roll) ?? false,
        };
      },
      row: ({ amount, payout, currency, multiplier, roll, config }) => [
        MODE_LABELS[config.condition],
        rangesCell(config),
        roll.toFixed(2),
        `${multiplier.toFixed(2)}x`,
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ isTargetHit, isExactHit }, { stopsOnTarget, exactRolls }) =>
        allRules(
          { enabled: stopsOnTarget, matched: isTargetHit },
          { enabled: exactRolls !== null, matched: isExactHit },
        ),
      // Judged by the payout, not by `side`: the widest ranges win, but pay less than the stake.
      draw: ({ roll, multiplier }) => ranges.showRoll(roll, outcomeOf(1, multiplier)),
      pill: ({ roll }) => ({ text: roll.toFixed(2) }),
    };
  },
});

function rangesCell({ condition, target1, target2, target3, target4 }: PrimediceConfig): HTMLElement {
  const [a, b, c, d] = [target1, target2, target3, target4].map((target) => target?.toFixed(2));
  const texts = {
    rollBetween: [`${a} – ${b}`],
    rollOutside: [`< ${a} /`, `> ${b}`],
    rollBetweenTwo: [`${a} – ${b} /`, `${c} – ${d}`],
  }[condition];
  const spans = texts.map((text) => element('span', {}, text));
  return element('span', { class: 'pd-ranges' }, ...spans.flatMap((span) => [span, ' ']).slice(0, -1));
}
