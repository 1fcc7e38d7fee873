import { Emitter, type Signal } from '../../../common/signal.ts';
import { typedText } from '../../typing.ts';
import { checkBox, exclusive, field, numberInput, selectInput } from '../kit/fields.ts';
import { readWhole } from '../kit/numbers.ts';
import { getConfig, isSound, risks, type StopRule, segmentCounts, type WheelConfig } from './model.ts';

export interface WheelChoices {
  readonly config: WheelConfig;
  readonly stopRule: StopRule;
}

export interface WheelControls {
  readonly rows: readonly HTMLElement[];
  readonly stopRows: readonly HTMLElement[];
  readonly wheelChanged: Signal<void>;
  readonly targetChanged: Signal<void>;
  config(): WheelConfig;
  target(): number;
  setTarget(multiplier: number): void;
  /** Null while the stop rule has no target. */
  read(): WheelChoices | null;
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
  const target = numberInput({ id: 'wheelTarget', value: '', min: 0 });
  const exact = checkBox('wheelStopExact', 'Stop Exact Multiplier');
  const minimum = checkBox('wheelStopTarget', 'Stop Multiplier or Higher');
  exclusive(exact.input, minimum.input);

  const wheelChanged = new Emitter();
  const targetChanged = new Emitter();
  for (const select of [risk, segments]) select.addEventListener('change', () => wheelChanged.emit());

  const config = () => getConfig(risk.value, Number(segments.value))!;
  const readTarget = () => readWhole(typedText(target));
  const readStopRule = (): StopRule => ({
    mode: exact.input.checked ? 'exact' : minimum.input.checked ? 'minimum' : '',
    target: readTarget(),
  });
  const check = () => {
    target.setAttribute('aria-invalid', String(!isSound(readStopRule())));
    targetChanged.emit();
  };
  for (const input of [target, exact.input, minimum.input]) {
    for (const event of ['input', 'change']) input.addEventListener(event, check);
  }

  return {
    rows: [field('Difficulty', risk), field('Segments', segments)],
    stopRows: [field('Stop', target), exact.row, minimum.row],
    wheelChanged,
    targetChanged,
    config,
    target: readTarget,
    setTarget(multiplier) {
      target.value = String(multiplier);
      check();
    },
    read() {
      const stopRule = readStopRule();
      return isSound(stopRule) ? { config: config(), stopRule } : null;
    },
  };
}
