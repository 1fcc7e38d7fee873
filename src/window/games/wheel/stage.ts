import { createMultiplierChips, type MultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { createWheelDrawing, type WheelDrawing } from './drawing.ts';
import { palette, risks, type WheelConfig } from './model.ts';

export interface WheelStage extends Pick<WheelDrawing, 'reset' | 'turn'> {
  readonly elements: readonly Element[];
}

export function createWheelStage(stop: MultiplierStop, summary: HTMLElement): WheelStage {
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
    elements: [wheel.element, legend.element],
    reset(config) {
      summarize(config);
      legend.show(
        config.multipliers.map(({ multiplier, color }) => ({
          multiplier,
          color: palette[color],
        })),
      );
      wheel.reset(config);
    },
    turn(config, segment, multiplier) {
      summarize(config);
      wheel.turn(config, segment, multiplier);
    },
  };
}
