import { element } from '../../dom.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import { createWheelDrawing, type WheelDrawing } from './drawing.ts';
import { createWheelLegend, type WheelLegend } from './legend.ts';
import { colorIn, formatMultiplier, palette, risks, type WheelConfig } from './model.ts';

export interface WheelStage extends Pick<WheelDrawing, 'rest' | 'turn'> {
  readonly elements: readonly Element[];
  readonly legend: WheelLegend;
}

/** The wheel between its last results and what it can pay. */
export function createWheelStage(): WheelStage {
  const history = createRollHistory();
  history.element.id = 'wheelRollHistory';
  const summary = element('span', { id: 'wheelSummary', class: 'muted' });
  const wheel = createWheelDrawing();
  const legend = createWheelLegend();

  const summarize = ({ risk, segments }: WheelConfig) => {
    summary.textContent = `${risks[risk].label} / ${segments}`;
  };

  return {
    elements: [history.element, summary, wheel.element, legend.element],
    legend,
    rest(config) {
      summarize(config);
      legend.show(config);
      wheel.rest(config);
    },
    turn(config, segment, multiplier) {
      summarize(config);
      wheel.turn(config, segment, multiplier);
      const color = colorIn(config, multiplier);
      const pill = history.add(formatMultiplier(multiplier), multiplier >= 1);
      pill.classList.add('wheel-roll-pill');
      pill.dataset.color = color;
      pill.title = `${summary.textContent}: ${formatMultiplier(multiplier)}`;
      pill.style.setProperty('--wheel-color', palette[color]);
    },
  };
}
