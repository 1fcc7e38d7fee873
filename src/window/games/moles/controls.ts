import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import type { LocalRule } from '../kit/bet.ts';
import { checkBox, field, selectInput } from '../kit/controls/fields.ts';
import { createRoundSelect } from '../kit/controls/round-select.ts';
import { checkSetting, numberSetting, type Setting } from '../kit/driver.ts';
import { range } from '../kit/numbers.ts';
import { HOLES, MOST_MOLES, MOST_ROUNDS, type Picks, payouts, readPicks } from './model.ts';

export interface MolesControls {
  readonly rows: readonly HTMLElement[];
  readonly stopRow: HTMLElement;
  readonly settings: Readonly<Record<string, Setting>>;
  /** The picks or the number of moles have changed. */
  readonly changed: Signal<void>;
  readonly moles: number;
  readonly picks: Picks;
  summary(): string;
  /** Picks this hole for the next round of the bet. */
  add(hole: number): void;
  undo(): void;
  clear(): void;
  judge(isHit: boolean): LocalRule;
}

/** For example "3x" or "5,649,504.98x". */
const formatPay = (multiplier: number) => `${multiplier.toLocaleString('en-US')}x`;

export function createMolesControls(random: () => number): MolesControls {
  const changed = new Emitter<void>();
  let picks: Picks = [];

  const count = selectInput('molesCount', range(1, MOST_MOLES));
  count.classList.add('moles-select');
  const rounds = createRoundSelect({ id: 'molesRounds', class: 'moles-select', format: formatPay });
  const stopOnHit = checkBox('molesStopTargetHit', 'Stop on target hit');

  const moles = () => Number(count.value) || 1;
  const choose = (next: Picks) => {
    picks = next;
    rounds.show(Math.max(1, picks.length));
    changed.emit();
  };
  const offerRounds = () => {
    rounds.offer(payouts(moles()));
    changed.emit();
  };
  count.addEventListener('change', offerRounds);
  rounds.select.addEventListener('change', () => {
    if (rounds.count === picks.length) return;
    choose(Array.from({ length: rounds.count }, () => Math.floor(random() * HOLES)));
  });
  offerRounds();

  return {
    rows: [field('Moles', count), field('Rounds', rounds.select)],
    stopRow: element('div', { class: 'dice-stop-row' }, stopOnHit.row),
    settings: {
      moles: numberSetting(count),
      rounds: numberSetting(rounds.select),
      // The player counts the holes from 1.
      picks: {
        read: () => picks.map((hole) => hole + 1),
        write: (holes) => choose(readPicks(holes) ?? picks),
      },
      stopOnTargetHit: checkSetting(stopOnHit.input),
    },
    changed,
    get moles() {
      return moles();
    },
    get picks() {
      return picks;
    },
    summary() {
      const worth = payouts(moles())[rounds.count - 1]!;
      return `Moles: ${moles()} | Rounds: ${rounds.count} | Mult: ${formatPay(worth)}`;
    },
    add: (hole) => choose(picks.length < MOST_ROUNDS ? [...picks, hole] : picks),
    undo: () => choose(picks.slice(0, -1)),
    clear: () => choose([]),
    judge: (isHit) => ({ enabled: stopOnHit.input.checked, matched: isHit }),
  };
}
