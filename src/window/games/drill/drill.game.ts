import { fieldsOf } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import { typedText, writeField } from '../../typing.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { checkBox, field, numberInput } from '../kit/controls/fields.ts';
import { createResultRule, matchesResult, type ResultRule } from '../kit/controls/result-rule.ts';
import { checkSetting, numberSetting } from '../kit/driver.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { allRules } from '../kit/loops/stop-rules.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { readWhole } from '../kit/numbers.ts';
import { createGround } from './ground.ts';
import { DRILLS, readDepths } from './model.ts';

interface DrillChoices {
  readonly pick: number;
  readonly target: number;
  readonly stopOnHit: boolean;
  readonly resultRule: ResultRule;
}

interface DrillResult extends Outcome, Pick<DrillChoices, 'pick' | 'target'> {
  readonly depths: ReadonlyMap<number, number>;
  readonly isHit: boolean;
  readonly rule: LocalRule;
}

const DEFAULT_TARGET = 2000;
const NO_TARGET = 'Enter a target above 0.';

export const game = intervalGame<DrillChoices, DrillResult>({
  id: 'drill',
  columns: ['BetId', 'Pick', 'Hit x', 'Target x', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'drill-results-grid',

  build(screen, { unit }) {
    const target = numberInput({
      id: 'drillTarget',
      value: DEFAULT_TARGET,
      step: 1,
      isOptional: true,
      refusal: (value) => (value > 0 ? '' : NO_TARGET),
    });
    // Only the arrows of the field stop at 1. The casino decides whether it takes a lower target.
    target.min = '1';
    const stopOnHit = checkBox('drillStopOnHit', 'Stop on target hit');
    const resultRule = createResultRule('drill');
    const ground = createGround();
    const readout = element('span', { id: 'drillHit', class: 'number' }, '-');
    let pick = DRILLS[0]!.number;

    const readTarget = () => (typedText(target) === '' ? DEFAULT_TARGET : readWhole(typedText(target)));
    const show = () => ground.show(pick, readTarget());
    const choose = (number: number) => {
      pick = number;
      show();
    };
    ground.picked.listen(choose);
    target.addEventListener('change', () => {
      // With an empty field, the bet uses the default target. So the field shows it.
      if (typedText(target) === '') writeField(target, String(DEFAULT_TARGET));
      show();
    });
    show();

    screen.stage.classList.add('drill-stage');
    screen.stage.append(ground.element);
    screen.summary.append('Your drill: ', readout);
    screen.addControl(field('Target x', target));
    screen.addStopRule(stopOnHit.row, resultRule.element);

    return {
      settings: {
        pick: {
          read: () => pick,
          write: (value) => choose(DRILLS.find(({ number }) => number === value)?.number ?? pick),
        },
        multiplier: numberSetting(target),
        stopOnHit: checkSetting(stopOnHit.input),
        ...resultRule.settings,
      },
      mayStart: () => resultRule.validate(true),
      choices() {
        const isSound = readTarget() > 0 && resultRule.validate();
        if (!isSound) return null;
        return {
          pick,
          target: readTarget(),
          stopOnHit: stopOnHit.input.checked,
          resultRule: resultRule.read(),
        };
      },
      whyNot: () => (readTarget() > 0 ? 'No result can meet "Stop on result".' : NO_TARGET),
      request: ({ pick, target }, { amount, currency, identifier }) => ({
        amount,
        currency,
        pick,
        target,
        identifier,
      }),
      read(bet, basics, { stopOnHit, resultRule }, request) {
        const { pick, target } = request as DrillChoices;
        const depths = readDepths(fieldsOf(bet.state).drillResults);
        const reached = depths.get(pick) ?? Number.NaN;
        const isHit = reached >= target;
        const rule = allRules(
          { enabled: stopOnHit, matched: isHit },
          { enabled: resultRule.enabled, matched: matchesResult(reached, resultRule) },
        );
        // A target of 1 is always reached, and returns the stake.
        const side = !isHit ? 'loss' : basics.multiplier === 1 ? 'tie' : 'win';
        return { ...basics, pick, target, depths, isHit, rule, side };
      },
      row: ({ amount, payout, currency, multiplier, pick, target, depths }) => [
        drawPick(pick),
        formatTimes(Math.max(0, depths.get(pick) ?? 0)),
        formatTimes(target),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ rule }) => rule,
      draw({ pick, target, depths }) {
        const reached = depths.get(pick) ?? 0;
        readout.textContent = reached > 0 ? formatTimes(reached) : '-';
        ground.drill(depths, target);
      },
    };
  },
});

function drawPick(pick: number): HTMLElement {
  const { name, position, shape, rgb } = DRILLS.find(({ number }) => number === pick)!;
  const title = `${position} · ${shape}`;
  const cell = element('span', { class: 'drill-result-pick', title }, `${pick} · ${name}`);
  cell.style.setProperty('--drill-rgb', rgb);
  return cell;
}
