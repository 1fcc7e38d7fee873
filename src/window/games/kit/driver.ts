import { isSame, type Json } from '../../../common/json.ts';
import type { BetLimit } from '../../panels/bet-limit.ts';
import type { RhPanel } from '../../panels/rh-panel.ts';
import { tellTyped } from '../../typing.ts';
import type { AdvancedRules, RunState } from './loops/run-screen.ts';

/** One control of a game. To write does what the player's hand would do. */
export interface Setting {
  read(): Json;
  write(value: Json): void;
  /** Where the player has set more than `read` tells, as an amount with its unit: gives the function that sets it again. */
  keep?(): () => void;
}

export type Settings = Readonly<Record<string, Json>>;

/** Asked before each bet, for an amount in the bet currency. */
export type GivenStake = () => number;

/** How scripts and challenge runs play a game: set it, start it, read it. */
export interface GameDriver {
  readonly state: RunState;
  /**
   * Bets exactly this much until `stop`: no strategy step moves it, and of the player's rules only his limits and the
   * bet count end it. A script names a stake for each bet instead. False: the game did not start.
   */
  start(stake?: GivenStake): boolean;
  /** Lets the player see, and no longer change, what the next start will stake first. */
  showStake(stake: number): void;
  /** No new bet; an open hand is played to its end. */
  stop(): void;
  /** Marks the row of a bet that whoever drives the game was looking for, also one that is still to come. */
  markBet(betId: string): void;
  /** Gives the function that sets everything again as it is now. */
  keep(): () => void;
  /** Writes every setting, reads all of them back, and names the first that did not take its value. */
  apply(wanted: Settings): string | null;
  read(): Settings;
  /** The player's rules on the amount and on what a bet may win or lose. */
  readonly advanced: AdvancedRules;
  /** The player has set something that would end a run of his own. */
  hasRules: () => boolean;
  /**
   * Takes the ticks off the player's stop rules: one that no bet can meet would keep a script from starting. Gives the
   * function that ticks them again.
   */
  restRules(): () => void;
  /** The rules on the public number of a bet. */
  readonly betIdRules: RhPanel['rules'];
  readonly keepBetCount: BetLimit['keepIn'];
}

/** The part of the driver that a loop plays. */
export type Engine = Pick<GameDriver, 'start' | 'stop' | 'markBet'>;

export function createDriver(
  settings: Readonly<Record<string, Setting>>,
  engine: Engine,
  {
    state,
    ...screen
  }: { readonly state: () => RunState } & Pick<
    GameDriver,
    'advanced' | 'betIdRules' | 'hasRules' | 'keepBetCount' | 'restRules' | 'showStake'
  >,
): GameDriver {
  const read = () => Object.fromEntries(Object.entries(settings).map(([name, it]) => [name, it.read()]));
  return {
    get state() {
      return state();
    },
    ...screen,
    start: (stake) => engine.start(stake),
    stop: () => engine.stop(),
    markBet: (betId) => engine.markBet(betId),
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
  // A select that has no such option keeps its choice.
  if (control instanceof HTMLSelectElement && control.selectedIndex < 0) control.value = before;
  tellTyped(control);
}

/** A number field or a select of numbers. What the field refuses is no value. */
export function numberSetting(control: Control): Setting {
  return {
    read: () => (control.value === '' || control.ariaInvalid === 'true' ? null : Number(control.value)),
    write(value) {
      enter(control, String(value ?? ''));
    },
    // A text that is refused is what the player has typed, too.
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
      // A click is what tells the other boxes of a group.
      if (box.checked !== Boolean(value)) box.click();
    },
  };
}
