import { isRecord } from '../../../common/json.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/game.ts';
import { generationGame } from '../kit/mount.ts';
import { createWheelControls, type WheelChoices } from './controls.ts';
import { colorIn, formatMultiplier, isTargetHit, palette, risks, wheelModel } from './model.ts';
import { createWheelStage } from './stage.ts';

interface WheelResult extends Outcome, WheelChoices {
  /** The segment on which the wheel has stopped. */
  readonly segment: number;
  readonly isTargetHit: boolean;
}

const INVALID = 'Check amount, risk, segments and stop settings.';

globalThis.VornWheelModel = wheelModel;

export const game = generationGame<WheelChoices, WheelResult>({
  id: 'wheel',
  columns: ['BetId', 'Difficulty', 'Segments', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'wheel-results-grid',
  amount: { id: 'wheelAmount' },
  plainStake: 'unchanged',
  checksAtStart: true,
  texts: {
    noToken: 'API key unavailable.',
    input: INVALID,
    request: 'Wheel request failed. Stopped.',
  },

  build(screen, { unit }) {
    const controls = createWheelControls();
    const stage = createWheelStage();
    screen.stage.classList.add('wheel-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...controls.rows);
    screen.addStopRule(...controls.stopRows);

    controls.wheelChanged.listen(() => stage.rest(controls.config()));
    controls.targetChanged.listen(() => stage.legend.mark(controls.target()));
    stage.legend.picked.listen(controls.setTarget);
    stage.rest(controls.config());

    return {
      choices: controls.read,
      request: ({ config: { risk, segments } }, { amount, currency, identifier }) => ({
        amount,
        currency,
        risk,
        segments,
        identifier,
      }),
      read(bet, basics, { config, stopRule }) {
        const { risk, segments, result } = isRecord(bet.state) ? bet.state : {};
        const isOurs =
          risk === config.risk &&
          segments === config.segments &&
          normalizeCurrency(bet.currency) === basics.currency;
        if (!isOurs || typeof result !== 'number' || config.slots[result] === undefined) return null;
        return {
          ...basics,
          config,
          stopRule,
          segment: result,
          side: basics.multiplier >= 1 ? 'win' : 'loss',
          isTargetHit: isTargetHit(basics.multiplier, stopRule),
        };
      },
      row({ amount, payout, currency, multiplier, config, segment, stopRule, isTargetHit }) {
        const { risk, segments } = config;
        const color = colorIn(config, multiplier);
        const multiplierCell = element('span', { class: 'wheel-multiplier' }, formatMultiplier(multiplier));
        multiplierCell.style.setProperty('--wheel-color', palette[color]);
        return {
          cells: [
            risks[risk].label,
            String(segments),
            multiplierCell,
            unit.formatMoneyCell(amount, currency),
            unit.formatMoneyCell(payout, currency),
          ],
          data: {
            targetHit: isTargetHit ? '1' : '0',
            payoutMultiplier: String(multiplier),
            risk,
            segments: String(segments),
            result: String(segment),
            stopMode: stopRule.mode,
            target: Number.isNaN(stopRule.target) ? '' : String(stopRule.target),
            color,
          },
        };
      },
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule.mode !== '', matched: isTargetHit }),
      draw: ({ config, segment, multiplier }) => stage.turn(config, segment, multiplier),
    };
  },
});
