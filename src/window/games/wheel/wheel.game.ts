import { fieldsOf } from '../../../common/json.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { createMultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes, isSoundRule, type MultiplierRule, meetsRule } from '../kit/multipliers.ts';
import { multiplierPill } from '../kit/roll-history.ts';
import { createWheelControls } from './controls.ts';
import { colorIn, palette, risks, type WheelConfig, wheelModel } from './model.ts';
import { createWheelStage } from './stage.ts';

interface WheelChoices {
  readonly config: WheelConfig;
  readonly stopRule: MultiplierRule;
}

interface WheelResult extends Outcome, WheelChoices {
  /** The segment on which the wheel has stopped. */
  readonly segment: number;
  readonly isTargetHit: boolean;
}

const INVALID = 'Check amount, risk, segments and stop settings.';

globalThis.VornWheelModel = wheelModel;

export const game = strictGame<WheelChoices, WheelResult>({
  id: 'wheel',
  columns: ['BetId', 'Difficulty', 'Segments', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'wheel-results-grid',
  advice: INVALID,

  build(screen, { unit }) {
    const controls = createWheelControls();
    const stop = createMultiplierStop({
      ids: { target: 'wheelTarget', exact: 'wheelStopExact', minimum: 'wheelStopTarget' },
    });
    const stage = createWheelStage(stop, screen.summary);
    screen.stage.classList.add('wheel-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...controls.rows);
    screen.addStopRule(...stop.rows);

    controls.changed.listen(() => stage.reset(controls.config()));
    stage.reset(controls.config());

    return {
      settings: { ...controls.settings, ...stop.settings },
      choices() {
        const stopRule = stop.rule();
        return isSoundRule(stopRule) ? { config: controls.config(), stopRule } : null;
      },
      request: ({ config: { risk, segments } }, { amount, currency, identifier }) => ({
        amount,
        currency,
        risk,
        segments,
        identifier,
      }),
      read(bet, basics, { config, stopRule }) {
        const { risk, segments, result } = fieldsOf(bet.state);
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
          isTargetHit: meetsRule(basics.multiplier, stopRule),
        };
      },
      row({ amount, payout, currency, multiplier, config }) {
        const { risk, segments } = config;
        const color = colorIn(config, multiplier);
        const multiplierCell = element('span', { class: 'wheel-multiplier' }, formatTimes(multiplier));
        multiplierCell.style.setProperty('--wheel-color', palette[color]);
        return [
          risks[risk].label,
          String(segments),
          multiplierCell,
          unit.formatMoneyCell(amount, currency),
          unit.formatMoneyCell(payout, currency),
        ];
      },
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule.mode !== '', matched: isTargetHit }),
      draw: ({ config, segment, multiplier }) => stage.turn(config, segment, multiplier),
      pill: ({ config, multiplier }) => ({
        ...multiplierPill(multiplier),
        color: palette[colorIn(config, multiplier)],
        title: `${risks[config.risk].label} / ${config.segments} / ${formatTimes(multiplier)}`,
      }),
    };
  },
});
