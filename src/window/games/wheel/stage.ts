import { element } from '../../dom.ts';
import { createMultiplierChips, type MultiplierStop } from '../kit/multiplier-stop.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import { createWheelDrawing, type WheelDrawing } from './drawing.ts';
import { colorIn, palette, risks, type WheelConfig } from './model.ts';

export interface WheelStage extends Pick<WheelDrawing, 'rest' | 'turn'> {
  readonly elements: readonly Element[];
}

/** The wheel between its last results and what it can pay. */
export function createWheelStage(stop: MultiplierStop): WheelStage {
  const history = createRollHistory();
  history.element.id = 'wheelRollHistory';
  const summary = element('span', { id: 'wheelSummary', class: 'muted' });
  const wheel = createWheelDrawing();
  const legend = createMultiplierChips(stop, {
    id: 'wheelOdds',
    label: 'Available multipliers',
    chipClass: 'wheel-odds',
  });

  const summarize = ({ risk, segments }: WheelConfig) => {
    summary.textContent = `${risks[risk].label} / ${segments}`;
  };

  return {
    elements: [history.element, summary, wheel.element, legend.element],
    rest(config) {
      summarize(config);
      legend.show(
        config.multipliers.map(({ multiplier, color }) => ({
          multiplier,
          color: palette[color],
          data: { 'data-color': color },
        })),
      );
      wheel.rest(config);
    },
    turn(config, segment, multiplier) {
      summarize(config);
      wheel.turn(config, segment, multiplier);
      const color = colorIn(config, multiplier);
      const pill = history.add(formatTimes(multiplier), multiplier >= 1);
      pill.classList.add('wheel-roll-pill');
      pill.dataset.color = color;
      pill.title = `${summary.textContent}: ${formatTimes(multiplier)}`;
      pill.style.setProperty('--wheel-color', palette[color]);
    },
  };
}
