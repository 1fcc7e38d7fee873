import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { refuse, typedText } from '../../typing.ts';
import {
  checkBox,
  exclusive,
  field,
  heldControls,
  NEVER_MET,
  numberInput,
  selectInput,
} from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { range, readWhole } from '../kit/numbers.ts';
import { DIFFICULTIES, type Difficulty, MOST_ROLLS, SNAKES_DIFFICULTIES } from './model.ts';
import { type SnakesPlan, snakesFindPlan } from './plan.ts';

export interface SnakeChoices {
  readonly difficulty: Difficulty;
  readonly rollCount: number;
  /** The multiplier that the player waits for. */
  readonly target: number;
  readonly stopRule: 'reached' | 'exact' | null;
}

export interface SnakeControls {
  readonly rows: readonly HTMLElement[];
  readonly stopRows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  read(): SnakeChoices;
  /** Whether a bet can reach the player's target. */
  isPlayable(): boolean;
  /** The player can't change the settings during a run. */
  lock(isLocked: boolean): void;
}

export function createSnakeControls(): SnakeControls {
  const difficulty = selectInput(
    'snakeDifficulty',
    DIFFICULTIES.map((key) => [key, SNAKES_DIFFICULTIES[key].name]),
  );
  const rolls = selectInput('snakeRollCount', range(1, MOST_ROLLS));
  rolls.value = String(MOST_ROLLS);
  const target = numberInput({ id: 'snakeTarget', value: 2, min: 1 });
  const auto = checkBox('snakeAutoTarget', 'Choose difficulty and rolls for me', true);
  const onHit = checkBox('snakeStopOnHit', 'Stop on target hit', true);
  const onExact = checkBox('snakeStopExact', 'Stop on exactly the target');
  exclusive(onHit.input, onExact.input);
  const planLine = element('span', { id: 'snakeTargetPlan' });
  const planBox = element('div', { class: 'snake-plan', role: 'status' }, planLine);
  const held = heldControls(
    element('div', { class: 'snake-fields' }, field('Difficulty', difficulty), field('Rolls', rolls)),
    field('Target x', target),
    auto.row,
    planBox,
  );
  target.ariaDescribedByElements = [planBox];
  const changed = new Emitter<void>();
  let isPlayable = true;

  const read = (): SnakeChoices => ({
    difficulty: difficulty.value as Difficulty,
    rollCount: Number(rolls.value),
    target: readWhole(typedText(target)),
    stopRule: onExact.input.checked ? 'exact' : onHit.input.checked ? 'reached' : null,
  });

  const findPlan = (): SnakesPlan | null => {
    const { difficulty: board, rollCount, stopRule } = read();
    const isExact = stopRule === 'exact';
    return auto.input.checked
      ? snakesFindPlan(typedText(target), isExact)
      : snakesFindPlan(typedText(target), isExact, board, rollCount);
  };
  const showPlan = (plan: SnakesPlan | null, isNeeded: boolean) => {
    planBox.hidden = !isNeeded;
    planBox.classList.toggle('error', isNeeded && !plan);
    planLine.dataset.found = String(plan !== null);
    planLine.dataset.multiplier = plan?.multiplierText ?? '';
    const said = plan ? tellPlan(plan) : `No combination reaches this target within ${MOST_ROLLS} rolls.`;
    planLine.textContent = isNeeded ? said : '';
  };
  const update = () => {
    const isAuto = auto.input.checked;
    const isNeeded = isAuto || onExact.input.checked;
    const plan = isNeeded ? findPlan() : null;
    if (isAuto && plan) {
      difficulty.value = plan.difficulty;
      rolls.value = String(plan.rollCount);
    }
    difficulty.disabled = rolls.disabled = isAuto;
    isPlayable = !isNeeded || plan !== null;
    const { target: wanted, stopRule } = read();
    // The field itself refuses a text that is no target.
    if (wanted >= 1) refuse(target, !isNeeded && stopRule && !findPlan() ? NEVER_MET : '');
    // Scripts and challenges then read null, and learn that the target can't be reached.
    if (!isPlayable) target.ariaInvalid = 'true';
    showPlan(plan, isNeeded);
    changed.emit();
  };
  for (const control of [difficulty, rolls, target, auto.input, onHit.input, onExact.input]) {
    control.addEventListener('change', update);
  }
  update();

  /** Setting a difficulty or a number of rolls turns off the search for them. */
  const byHand = (setting: Setting): Setting => ({
    read: setting.read,
    write(value) {
      checkSetting(auto.input).write(false);
      setting.write(value);
    },
  });

  return {
    rows: [held],
    stopRows: [onHit.row, onExact.row],
    changed,
    settings: {
      difficulty: byHand(textSetting(difficulty)),
      rolls: byHand(numberSetting(rolls)),
      // Comes after the two settings above, which turn it off. So writing all settings back restores it.
      autoTarget: checkSetting(auto.input),
      target: numberSetting(target),
      stopOnHit: checkSetting(onHit.input),
      stopExact: checkSetting(onExact.input),
    },
    read,
    isPlayable: () => isPlayable,
    lock(isLocked) {
      held.disabled = onHit.input.disabled = onExact.input.disabled = isLocked;
    },
  };
}

function tellPlan({ difficulty, rollCount, multiplierText }: SnakesPlan): string {
  return `${SNAKES_DIFFICULTIES[difficulty].name} · ${rollCount} rolls · Possible ${multiplierText}x`;
}
