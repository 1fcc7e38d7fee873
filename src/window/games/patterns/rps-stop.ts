import { element } from '../../dom.ts';
import { checkBox, exclusive } from '../kit/controls/fields.ts';
import { checkSetting, type Setting, textSetting } from '../kit/driver.ts';
import { describeGoal, parseGoal, type StopOptions } from './goal.ts';

export interface RpsStop {
  readonly rows: readonly HTMLElement[];
  readonly settings: Readonly<Record<string, Setting>>;
  /** Null: the run should stop at a goal, but the goal is not valid. */
  read(): StopOptions | null;
}

export const INVALID_GOAL = 'Invalid win-count goal.';

/** The stop rules of rock-paper-scissors. Only scripts and challenges can set the goal. */
export function createRpsStop(): RpsStop {
  const win = checkBox('rpsStopOnWin', 'Stop on win', true);
  const onlyWins = checkBox('rpsStopOnlyWinsNoDraw', 'Stop only wins (No Draw)');
  const winCounts = checkBox('rpsStopWinCounts', 'Stop when the hands have won');
  const goalText = element('input', { type: 'hidden', id: 'rpsWinCountGoal' });
  const summary = element('div', { id: 'rpsGoalSummary', class: 'muted' });
  const goalBox = element('div', { class: 'dice-stop-row' }, winCounts.row, summary, goalText);
  const error = element('div', { class: 'field-refusal', role: 'alert' }, INVALID_GOAL);

  const showGoal = () => {
    const goal = parseGoal(goalText.value);
    goalBox.hidden = !goal;
    summary.textContent = goal ? `Wins: ${describeGoal(goal)}` : '';
    for (const box of [win, onlyWins]) box.input.disabled = winCounts.input.checked;
    error.hidden = true;
  };
  exclusive(win.input, onlyWins.input);
  winCounts.input.addEventListener('change', () => {
    if (winCounts.input.checked) win.input.checked = false;
    showGoal();
  });
  for (const event of ['input', 'change']) goalText.addEventListener(event, showGoal);
  showGoal();

  return {
    rows: [win.row, onlyWins.row, goalBox, error],
    settings: {
      stopOnWin: checkSetting(win.input),
      stopOnlyWins: checkSetting(onlyWins.input),
      winCountGoal: textSetting(goalText),
      stopWinCounts: checkSetting(winCounts.input),
    },
    read() {
      const goal = winCounts.input.checked ? parseGoal(goalText.value) : null;
      const isInvalid = winCounts.input.checked && !goal;
      error.hidden = !isInvalid;
      if (isInvalid) return null;
      return { win: win.input.checked, onlyWins: onlyWins.input.checked, winCounts: goal };
    },
  };
}
