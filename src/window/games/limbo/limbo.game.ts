import { element } from '../../dom.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { checkBox } from '../kit/controls/fields.ts';
import { createResultRule, matchesResult, type ResultRule } from '../kit/controls/result-rule.ts';
import { checkSetting } from '../kit/driver.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { allRules } from '../kit/loops/stop-rules.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { readLeading } from '../kit/numbers.ts';
import { buildRequest, type LimboSettledBet, normalizeBet, validateTargets } from './model.ts';
import { createLimboStage, timesOrDash } from './stage.ts';
import { createTargets } from './targets.ts';

/** The player's choices when the bet was sent, with the stop rules. */
interface LimboChoices {
  readonly targets: readonly number[];
  readonly stopsOnTarget: boolean;
  readonly resultRule: ResultRule;
}

interface LimboResult extends Outcome, Pick<LimboSettledBet, 'result' | 'targets' | 'targetHits'> {
  readonly localRule: LocalRule;
}

/** Other scripts on the page build and read their bets with this. */
globalThis.VornLimboModel = Object.freeze({ validateTargets, buildRequest, normalizeBet });

export const game = intervalGame<LimboChoices, LimboResult>({
  id: 'limbo',
  columns: ['BetId', 'Bet', 'Number', 'Target', 'Multiplier', 'Payout'],
  gridClass: 'limbo-results-grid',

  build(screen, { unit }) {
    const stage = createLimboStage();
    screen.stage.classList.add('limbo-stage');
    screen.stage.append(...stage.elements);

    const targets = createTargets();
    const totalBet = element('strong', { id: 'limboTotalBet', class: 'number' }, '-');
    const totalLine = element('div', { class: 'limbo-total-bet' }, 'Total bet', totalBet);
    const stopOnHit = checkBox('limboStopOnHit', '', true);
    const stopOnHitLabel = stopOnHit.row.querySelector('span')!;
    stopOnHitLabel.id = 'limboStopOnHitLabel';
    const resultRule = createResultRule('limbo');
    screen.addControl(...targets.rows, totalLine);
    screen.addStopRule(stopOnHit.row, resultRule.element);

    const showTotal = () => {
      const amount = readLeading(screen.amount.entry);
      const total = amount >= 0 ? unit.toStake(2 * amount) : null;
      totalBet.textContent = total === null ? '-' : unit.formatMoneyCell(total, unit.currency);
    };
    const showTargets = () => {
      const hasTwo = targets.hasExtra();
      totalLine.hidden = !hasTwo;
      stopOnHitLabel.textContent = hasTwo ? 'Stop on any target hit' : 'Stop on target hit';
      stage.aim(targets.read());
    };
    const whyNot = () =>
      targets.read() ? 'No result can meet "Stop on result".' : 'Enter a target greater than 1 for each bet.';
    screen.amount.shown.listen(showTotal);
    targets.changed.listen(showTargets);
    showTotal();
    showTargets();

    return {
      settings: {
        ...targets.settings,
        stopOnTarget: checkSetting(stopOnHit.input),
        ...resultRule.settings,
      },
      mayStart() {
        if (targets.read() && resultRule.validate(true)) return true;
        screen.say(whyNot(), 'refusal');
        return false;
      },
      choices() {
        const aims = targets.read();
        if (!aims || !resultRule.validate()) return null;
        return { targets: aims, stopsOnTarget: stopOnHit.input.checked, resultRule: resultRule.read() };
      },
      whyNot,
      request: ({ targets: [target, extraTarget] }, stake) =>
        buildRequest({ ...stake, target: target!, extraBet: extraTarget !== undefined, extraTarget }),
      read(bet, basics, { stopsOnTarget, resultRule }, request) {
        const settled = normalizeBet(bet, request);
        const { payoutMultiplier: multiplier, result, isWin, isTie } = settled;
        const localRule = allRules(
          { enabled: stopsOnTarget, matched: settled.anyTargetHit },
          { enabled: resultRule.enabled, matched: matchesResult(result, resultRule) },
        );
        const side = isTie ? 'tie' : isWin ? 'win' : 'loss';
        return { ...settled, currency: basics.currency, multiplier, side, localRule };
      },
      row: ({ amount, payout, currency, multiplier, result, targets, targetHits }) => [
        unit.formatMoneyCell(amount, currency),
        timesOrDash(result),
        targetCell(targets, targetHits),
        timesOrDash(multiplier),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ localRule }) => localRule,
      draw: ({ result, side }) => stage.show(result, side),
      pill: ({ result }) => (Number.isFinite(result) ? { text: formatTimes(result) } : null),
    };
  },
});

function targetCell(targets: readonly number[], hits: readonly boolean[]): HTMLElement {
  const texts = targets.map((target, i) => {
    const look = targets.length === 1 ? '' : hits[i] ? 'limbo-target-hit' : 'limbo-target-miss';
    return element('span', { class: look }, timesOrDash(target));
  });
  return element('span', { 'data-cell': 'targets' }, ...texts);
}
