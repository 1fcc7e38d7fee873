import { Emitter, type Signal } from '../../../common/signal.ts';
import { field, selectInput } from '../kit/controls/fields.ts';
import { numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { getConfig, risks, segmentCounts, type WheelConfig } from './model.ts';

export interface WheelControls {
  readonly rows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  config(): WheelConfig;
}

export function createWheelControls(): WheelControls {
  const risk = selectInput(
    'wheelRisk',
    Object.entries(risks).map(([key, { label }]) => [key, label]),
  );
  const segments = selectInput('wheelSegments', segmentCounts);
  const changed = new Emitter();
  for (const select of [risk, segments]) select.addEventListener('change', () => changed.emit());
  return {
    rows: [field('Difficulty', risk), field('Segments', segments)],
    changed,
    settings: { risk: textSetting(risk), segments: numberSetting(segments) },
    config: () => getConfig(risk.value, Number(segments.value))!,
  };
}
