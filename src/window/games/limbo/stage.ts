import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';

export interface LimboStage {
  readonly elements: readonly HTMLElement[];
  /** Shows the targets of the next bet. Null: they are not valid, and the old ones stay. */
  aim(targets: readonly number[] | null): void;
  show(result: number, side: Outcome['side']): void;
}

const PULSE_MS = 150;
const VERDICTS = { win: '▲ Win', loss: '▼ Loss', tie: '= Stake back' };

/** Shows the last result in large digits, and below it a scale that compares it with the targets. */
export function createLimboStage(): LimboStage {
  const number = element('span', { id: 'limboLastNumber', class: 'limbo-metric-value number' }, '-');
  const verdict = element('span', { class: 'limbo-verdict' });
  const metric = element('div', { class: 'limbo-metric' }, number, verdict);
  const flags = element('div');
  const gauge = element(
    'div',
    { class: 'limbo-gauge', 'aria-hidden': 'true' },
    element('div', { class: 'limbo-track' }, element('div', { class: 'limbo-level' })),
    flags,
  );
  let aims: readonly number[] = [];
  const pace = createPace(PULSE_MS);
  let last = Number.NaN;

  /** Returns a place on the logarithmic scale, which ends at ten times the highest target. */
  const height = (multiplier: number) => Math.log(multiplier) / Math.log(10 * Math.max(...aims));
  const showLevel = () => {
    const level = aims.length > 0 && last >= 1 ? Math.min(1, height(last)) : 0;
    gauge.style.setProperty('--level', String(level));
  };

  return {
    elements: [metric, gauge],
    aim(targets) {
      if (!targets) return;
      aims = targets;
      flags.replaceChildren(
        ...targets.map((target) => {
          const flag = element('span', { class: 'limbo-flag number' }, timesOrDash(target));
          flag.style.setProperty('--height', String(height(target)));
          flag.classList.toggle('far', height(target) > 0.6);
          return flag;
        }),
      );
      gauge.style.setProperty('--reach', String(height(Math.min(...targets))));
      showLevel();
    },
    show(result, side) {
      last = result;
      number.textContent = timesOrDash(result);
      verdict.textContent = VERDICTS[side];
      const isKnown = Number.isFinite(result);
      for (const [name, isOn] of Object.entries({
        hit: side === 'win',
        miss: side === 'loss',
        tie: side === 'tie',
      })) {
        number.classList.toggle(name, isKnown && isOn);
      }
      const duration = pace();
      if (side === 'win') arrive(number, { scale: [1.08, 1] }, duration);
      showLevel();
    },
  };
}

export const timesOrDash = (multiplier: number) =>
  Number.isFinite(multiplier) ? formatTimes(multiplier) : '-';
