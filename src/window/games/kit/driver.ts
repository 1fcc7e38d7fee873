import { isSame, type Json } from '../../../common/json.ts';
import type { BetLimit } from '../../panels/bet-limit.ts';
import type { RhPanel } from '../../panels/rh-panel.ts';
import { isFieldRefused, tellTyped } from '../../typing.ts';
import type { AdvancedRules, RunState } from './loops/run-screen.ts';

/** A control of a game. `write` has the same effects as if the player had used the control. */
export interface Setting {
  read(): Json;
  write(value: Json): void;
  /** Returns a function that restores the present value. Needed if `read` doesn't return all of it. */
  keep?(): () => void;
}

export type Settings = Readonly<Record<string, Json>>;

/** Called before each bet. Returns the stake in the bet currency. */
export type GivenStake = () => number;

/** Scripts and challenges play a game with this. */
export interface GameDriver {
  readonly state: RunState;
  /**
   * Starts a run. With `stake`, no win or loss moves the stake, and of the player's own rules only Stop on
   * Win, Stop on Loss and the bet count can end the run. Scripts omit `stake`, and name it in their plan for
   * each bet. False: the game did not start.
   */
  start(stake?: GivenStake): boolean;
  /** Shows the first stake of the next run in the amount field, and locks the field. */
  showStake(stake: number): void;
  /** Places no further bets. An open hand is played to its end. */
  stop(): void;
  /** Marks the row of a bet as a hit, even if the row is added later. */
  markBet(betId: string): void;
  /** Returns a function that restores all settings as they are now. */
  keep(): () => void;
  /** Writes the settings and reads them back. Returns the name of the first one that was refused, or null. */
  apply(wanted: Settings): string | null;
  read(): Settings;
  readonly advanced: AdvancedRules;
  /** Whether the player has set a rule that could end a run of his own. */
  hasRules: () => boolean;
  /**
   * Unticks the player's stop rules, because a rule that no bet can meet would keep a script from starting.
   * Returns a function that ticks them again.
   */
  untickRules(): () => void;
  /** The rules on the public number of a bet. */
  readonly betIdRules: RhPanel['rules'];
  readonly keepBetCount: BetLimit['keepIn'];
}

/** The part of the driver that comes from the loops. */
export type Engine = Pick<GameDriver, 'start' | 'stop' | 'markBet'>;

export function createDriver(
  settings: Readonly<Record<string, Setting>>,
  engine: Engine,
  {
    state,
    ...screen
  }: { readonly state: () => RunState } & Pick<
    GameDriver,
    'advanced' | 'betIdRules' | 'hasRules' | 'keepBetCount' | 'untickRules' | 'showStake'
  >,
): GameDriver {
  const read = () => Object.fromEntries(Object.entries(settings).map(([name, it]) => [name, it.read()]));
  return {
    get state() {
      return state();
    },
    ...screen,
    ...engine,
    read,
    keep() {
      const kept = Object.values(settings).map((it) => it.keep?.() ?? keepValue(it));
      return () => {
        for (const giveBack of kept) giveBack();
      };
    },
    apply(wanted) {
      const entries = Object.entries(wanted);
      for (const [name, value] of entries) {
        if (Object.hasOwn(settings, name)) settings[name]!.write(value);
      }
      const now = read();
      const refused = entries.find(([name, value]) => !Object.hasOwn(now, name) || !isSame(now[name], value));
      return refused ? refused[0] : null;
    },
  };
}

function keepValue(setting: Setting): () => void {
  const value = setting.read();
  return () => {
    if (!isSame(setting.read(), value)) setting.write(value);
  };
}

type Control = HTMLInputElement | HTMLSelectElement;

function enter(control: Control, text: string): void {
  const before = control.value;
  control.value = text;
  // A select without this option keeps its choice.
  if (control instanceof HTMLSelectElement && control.selectedIndex < 0) control.value = before;
  tellTyped(control);
}

/** For a number field, or a select of numbers. A text that the field refuses is read as null. */
export function numberSetting(control: Control): Setting {
  return {
    read: () => (control.value === '' || isFieldRefused(control) ? null : Number(control.value)),
    write(value) {
      enter(control, String(value ?? ''));
    },
    // Restores the text as the player typed it, even if the field refuses it.
    keep: () => keepValue(textSetting(control)),
  };
}

export function textSetting(control: Control): Setting {
  return {
    read: () => control.value,
    write(value) {
      enter(control, String(value ?? ''));
    },
  };
}

export function checkSetting(box: HTMLInputElement): Setting {
  return {
    read: () => box.checked,
    write(value) {
      // Only a click also updates the other boxes of a group.
      if (box.checked !== Boolean(value)) box.click();
    },
  };
}
