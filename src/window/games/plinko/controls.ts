import { PLINKO_RISKS } from '../../../common/choices.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { refuse } from '../../typing.ts';
import { checkBox, field, NEVER_MET, selectInput, showInUse, wordOptions } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { range } from '../kit/numbers.ts';
import { binSide, chooseTarget, formatMultiplier, meetsTarget, type StopTarget, targetsOf } from './model.ts';
import { FEWEST_ROWS, MOST_ROWS, payTable, type Risk } from './paytables.ts';

export interface PlinkoChoices {
  readonly risk: Risk;
  readonly rows: number;
  readonly target: StopTarget;
}

export interface PlinkoControls {
  readonly rows: readonly HTMLElement[];
  readonly stopRows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  read(): PlinkoChoices;
  stopsOnTarget(): boolean;
  /** Makes a bin the target of the stop rule. */
  pick(bin: number): void;
}

export function createPlinkoControls(): PlinkoControls {
  const changed = new Emitter();
  const select = (id: string, options: Parameters<typeof selectInput>[1]) => {
    const input = selectInput(id, options);
    input.classList.add('plinko-select');
    return input;
  };
  const risk = select('plinkoRisk', wordOptions(PLINKO_RISKS));
  const rows = select('plinkoRows', range(FEWEST_ROWS, MOST_ROWS));
  rows.value = String(MOST_ROWS);
  const target = select('plinkoTarget', []);
  const useSide = checkBox('plinkoUseSide', 'Side');
  const side = select('plinkoSide', [
    ['left', 'Left'],
    ['right', 'Right'],
  ]);
  side.setAttribute('aria-label', 'Side of the target');
  const stopOnTarget = checkBox('plinkoStopOnTarget', 'Stop on multiplier');

  const table = () => payTable(risk.value as Risk, Number(rows.value));
  const read = (): PlinkoChoices => ({
    risk: risk.value as Risk,
    rows: Number(rows.value),
    target: {
      multiplier: Number(target.value),
      side: !useSide.input.checked ? null : side.value === 'right' ? 'right' : 'left',
    },
  });
  const fillTargets = () => {
    const targets = targetsOf(table());
    const wanted = Number(target.value);
    target.replaceChildren(
      ...targets.map((multiplier) =>
        element('option', { value: multiplier }, `${formatMultiplier(multiplier)}x`),
      ),
    );
    target.value = String(chooseTarget(targets, wanted));
  };
  const markRule = () => {
    const wanted = read();
    const isMet = table().some((multiplier, bin) =>
      meetsTarget({ bin, multiplier, rows: wanted.rows }, wanted.target),
    );
    const isOn = stopOnTarget.input.checked;
    showInUse(target, isOn);
    refuse(side, isOn && !isMet ? NEVER_MET : '');
  };
  const update = () => {
    side.disabled = !useSide.input.checked;
    markRule();
    changed.emit();
  };
  for (const input of [risk, rows]) input.addEventListener('change', fillTargets);
  for (const input of [risk, rows, target, useSide.input, side]) input.addEventListener('change', update);
  stopOnTarget.input.addEventListener('change', markRule);
  fillTargets();
  update();

  return {
    rows: [field('Risk', risk), field('Rows', rows)],
    stopRows: [
      stopOnTarget.row,
      field('Target Multiplier', target),
      element('div', { class: 'plinko-side' }, useSide.row, side),
    ],
    changed,
    settings: {
      risk: textSetting(risk),
      rows: numberSetting(rows),
      target: numberSetting(target),
      stopOnTarget: checkSetting(stopOnTarget.input),
    },
    read,
    stopsOnTarget: () => stopOnTarget.input.checked,
    pick(bin) {
      target.value = String(table()[bin]);
      const binsSide = binSide(bin, Number(rows.value));
      if (useSide.input.checked && binsSide !== 'center') side.value = binsSide;
      update();
    },
  };
}
