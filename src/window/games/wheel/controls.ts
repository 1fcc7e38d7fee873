import { Emitter, type Signal } from '../../../common/signal.ts';
import { field, selectInput } from '../kit/fields.ts';
import { getConfig, risks, segmentCounts, type WheelConfig } from './model.ts';

export interface WheelControls {
  readonly rows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  config(): WheelConfig;
}

export function createWheelControls(): WheelControls {
  const risk = selectInput(
    'wheelRisk',
    Object.entries(risks).map(([key, { label }]) => [key, label]),
  );
  const segments = selectInput(
    'wheelSegments',
    segmentCounts.map((count) => [String(count), String(count)]),
  );
  const changed = new Emitter();
  for (const select of [risk, segments]) select.addEventListener('change', () => changed.emit());
  return {
    rows: [field('Difficulty', risk), field('Segments', segments)],
    changed,
    config: () => getConfig(risk.value, Number(segments.value))!,
  };
}
