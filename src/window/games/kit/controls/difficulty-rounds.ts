import { Emitter, type Signal } from '../../../../common/signal.ts';
import type { LocalRule, Stake } from '../bet.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../driver.ts';
import { capitalize, checkBox, field, selectInput, wordOptions } from './fields.ts';
import { createRoundSelect, type RoundSelect } from './round-select.ts';

/** The multipliers after 1, 2, 3 ... rounds, for each difficulty. */
export type Ways = Readonly<Record<string, readonly number[]>>;

export interface WayChoice {
  readonly difficulty: string;
  readonly round: number;
}

export interface DifficultyRounds {
  readonly rows: readonly HTMLElement[];
  readonly stopRow: HTMLElement;
  /** Says what has changed. A new difficulty may have changed the rounds too. */
  readonly changed: Signal<'difficulty' | 'rounds'>;
  readonly settings: Readonly<Record<'difficulty' | 'rounds' | 'stopOnHit', Setting>>;
  readonly difficulty: string;
  readonly rounds: number;
  choice(): WayChoice;
  /** The multipliers after 1, 2, 3 ... rounds of the chosen difficulty. */
  pays(): readonly number[];
  summary(): string;
  /** Shows the number of rounds that the player has chosen on the stage. */
  show(rounds: number): void;
  /** Checks "Stop on target hit". `isHit`: the bet has reached the target round. */
  judge(isHit: boolean): LocalRule;
}

interface Options {
  /** The ids and classes begin with this name. */
  readonly name: string;
  readonly ways: Ways;
  readonly difficulty: string;
  readonly caption?: (round: number) => string;
}

/** The controls for the difficulty and the target round, and a stop rule for bets that reach it. */
export function createDifficultyRounds({ name, ways, caption, ...first }: Options): DifficultyRounds {
  const changed = new Emitter<'difficulty' | 'rounds'>();
  const shared = `${name}-select`;
  const difficulty = selectInput(undefined, wordOptions(Object.keys(ways)));
  difficulty.classList.add(shared);
  difficulty.value = first.difficulty;
  const rounds: RoundSelect = createRoundSelect({ class: shared, ...(caption && { caption }) });
  const stopOnHit = checkBox(`${name}StopOnHit`, 'Stop on target hit', true);

  const pays = () => ways[difficulty.value]!;
  difficulty.addEventListener('change', () => {
    rounds.offer(pays());
    changed.emit('difficulty');
  });
  rounds.select.addEventListener('change', () => changed.emit('rounds'));
  rounds.offer(pays());

  return {
    rows: [field('Difficulty', difficulty), field('Round Target', rounds.select)],
    stopRow: stopOnHit.row,
    changed,
    settings: {
      difficulty: textSetting(difficulty),
      rounds: numberSetting(rounds.select),
      stopOnHit: checkSetting(stopOnHit.input),
    },
    get difficulty() {
      return difficulty.value;
    },
    get rounds() {
      return rounds.count;
    },
    choice: () => ({ difficulty: difficulty.value, round: rounds.count }),
    pays,
    summary: () => `Difficulty: ${capitalize(difficulty.value)} | Target: Round ${rounds.count}`,
    show: rounds.show,
    judge: (isHit) => ({ enabled: stopOnHit.input.checked, matched: isHit }),
  };
}

/** The body of a bet whose only choices are the difficulty and the target round. */
export function requestWay({ round, difficulty }: WayChoice, { amount, currency, identifier }: Stake) {
  return { amount, currency, identifier, round, difficulty };
}
