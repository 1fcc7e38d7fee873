import type { Draw } from '../../simulator/fair.ts';
import { pick } from './chance.ts';
import { type Field, Hand, type Keyboard } from './hand.ts';
import type { Page } from './page.ts';
import { Sight } from './sight.ts';

/** The player first picks one of these places, and then one of its controls. */
const PLACES = [
  '.dice-basic-controls > .game-field:first-child input',
  '.originals-tab, .game-turbo',
  '.dice-advanced-controls :is(input, select)',
  '#betLimitInput',
  '.rh-panel input',
  '.originals-controls :is(input, select, button)',
  '.originals-stage :is(input, select, button)',
  '.balance-button:enabled + .balance-menu :is(.balance-item:not(.empty), .switch, select)',
  '.vorn-code-source',
  '.sports-rules :is(input, select)',
];
/** When a start was refused, the player looks for the reason only here. */
const MENDING = [PLACES[0]!, '.originals-stage button'];
/** Hidden controls, and the buttons that only `pressMain` presses. */
const OUT_OF_REACH = '[hidden], .is-hidden, .dice-start-button, .vorn-code-primary';
const START = '.dice-start-button, .vorn-code-primary';
const MENUS = 'dialog[open], .balance-menu.open';

const AMOUNTS = ['0', '1', '1', '2', '5', '0,5', '100', ''];
const COUNTS = ['0', '0', '3', '7', '25', ''];
/** The values that `makePlan` chooses from. */
const PLAN = {
  [PLACES[0]!]: ['1', '0,5', '3', '0.01', '12.34'],
  '#winIncrease': ['0', '10', '100'],
  '#lossIncrease': ['0', '7', '33.3', '100'],
  '#winAction': ['reset', 'increase'],
  '#lossAction': ['reset', 'increase', 'increase'],
};
/** The player writes one of these lines into the example script. It runs after each bet. */
const AFTERTHOUGHTS = [
  '',
  'if (betNumber > 7) bot.stop();',
  'if (betNumber % 5 === 0) resetSeed();',
  'if (bet.win) { bot.pause(); bot.resume(); }',
  "mode = betNumber % 2 ? 'fast' : 'slow';",
  'if (betNumber === 4) throw new Error("Four");',
];

type Control = HTMLInputElement | HTMLSelectElement | HTMLButtonElement | HTMLTextAreaElement;

/** Simulates an indecisive player in a game window, who uses any control and often undoes changes. */
export class Player {
  readonly hand: Hand;
  readonly sight: Sight;
  /** True from Start to Stop. The window may only bet while this is true. */
  wantsBets = false;
  /** How often the player has pressed Start. */
  runs = 0;
  /** True in the window of a challenge, where the home window starts the runs. */
  readonly isLed: boolean;
  readonly #page: Page;
  readonly #chance: Draw;
  /** Functions that undo what the player has changed. */
  readonly #regrets: (() => string)[] = [];
  #isRefused = false;
  /** The rest of a half-typed text. */
  #rest = '';

  constructor(page: Page, keyboard: Keyboard, chance: Draw) {
    this.#page = page;
    this.#chance = chance;
    this.wantsBets = this.isLed = page.window.location.search.includes('challengeRunId');
    this.hand = new Hand(page, keyboard);
    this.sight = new Sight(page, this.hand);
  }

  get state(): string {
    return this.sight.state;
  }

  /** Presses Start, Stop or Resume, and returns its caption. The Code tab may have two such buttons. */
  pressMain(clicks = 1, wanted = /./): string {
    const buttons = this.#usable(START, '[hidden], .is-hidden');
    const button = pick(
      buttons.filter(({ textContent }) => wanted.test(textContent!)),
      this.#chance,
    );
    if (!button) return '';
    const caption = button.textContent!;
    for (let click = 1; click <= clicks && !button.closest('[hidden]'); click++) {
      this.wantsBets = !/^(Stop|Finish)/.test(button.textContent!);
      if (this.wantsBets) this.runs += 1;
      this.hand.click(button, click);
    }
    this.#isRefused = this.wantsBets && this.state === 'idle';
    return caption;
  }

  /** Stops the run, or finishes its open hand. The Code tab has no button for such a hand. */
  endRun(): void {
    const [tab] = this.#usable('[data-tab="basic"]');
    if (!this.pressMain(1, /^(Stop|Resume|Finish)/) && tab) this.hand.click(tab);
  }

  pressEscape(): string {
    const hasMenu = this.#page.document.querySelector(MENUS) !== null;
    // Before the run of a challenge has begun, Escape stops nothing.
    const isStop = !this.isLed || this.state === 'running';
    const isFree = this.hand.press('Escape') && !hasMenu;
    if (isFree && isStop) this.wantsBets = false;
    return 'Escape';
  }

  useAnything(): string {
    if (this.#rest) return this.#typeOn();
    const places = this.#isRefused ? MENDING : PLACES;
    let control: Control | undefined;
    // Not every window has all places.
    for (let tries = 4; tries && !control; tries--)
      control = pick(this.#usable(pick(places, this.#chance)), this.#chance);
    if (!control) return '';
    if (['button', 'submit', 'checkbox', 'radio'].includes(control.type)) return this.#press(control);
    const field = control as Field;
    const before = field.value;
    this.#regrets.push(() => this.#enter(field, before));
    return this.#enter(field, this.#valueFor(field));
  }

  /** Sets all rules for the amount at once, and starts a run. */
  makePlan(): string {
    const [tab] = this.#usable('[data-tab="advanced"]');
    if (!tab) return '';
    this.hand.click(tab);
    const plan = Object.entries(PLAN).map(([selector, values]) => {
      const [field] = this.#usable(selector) as readonly Field[];
      const did = field ? this.#enter(field, pick(values, this.#chance)) : '';
      return this.#rest ? did + this.#typeOn() : did;
    });
    return `${plan.join(', ')}, ${this.pressMain(1, /^Start/)}`;
  }

  /** Undoes the last change. */
  regret(): string {
    return this.#regrets.pop()?.() ?? '';
  }

  #press(control: Control): string {
    const press = () => {
      if (!isUsable(control)) return '';
      this.hand.click(control);
      return `${control.id || control.className} ${control.textContent}`.trim();
    };
    this.#regrets.push(press);
    return press();
  }

  #enter(field: Field, value: string): string {
    if (!isUsable(field)) return '';
    const name = field.id || field.className;
    this.#rest = '';
    if (field.type === 'range' || field.localName !== 'input') this.hand.choose(field, value);
    else if (value.length > 1 && this.#chance() < 0.3) {
      this.hand.type(field, value[0]!);
      this.#rest = value.slice(1);
      return `${name} = ${value[0]}...`;
    } else {
      this.hand.type(field, value);
      if (this.#chance() < 0.8) this.hand.enter();
    }
    return `${name} = ${value.length > 20 ? 'a script' : value}`;
  }

  #typeOn(): string {
    const rest = this.#rest;
    this.#rest = '';
    this.hand.typeOn(rest);
    this.hand.enter();
    return `...${rest}`;
  }

  #valueFor(field: Field): string {
    if (field.localName === 'textarea') {
      return field.value.replace(/\n.*(?=\n\}\);\s*$)/, `\n  ${pick(AFTERTHOUGHTS, this.#chance)}`);
    }
    if ('options' in field) return pick([...field.options], this.#chance).value;
    const { min, max, step, type } = field as HTMLInputElement;
    if (!max) return pick(type === 'number' ? AMOUNTS : COUNTS, this.#chance);
    const [least, most, width] = [Number(min), Number(max), Number(step) || 0.01];
    const steps = Math.floor((this.#chance() * (most - least)) / width);
    return String(Number((least + steps * width).toFixed(8)));
  }

  #usable(selector: string, outOfReach = OUT_OF_REACH): readonly Control[] {
    const all = [...this.#page.document.querySelectorAll<Control>(selector)];
    return all.filter((control) => isUsable(control) && !control.closest(outOfReach));
  }
}

const isUsable = (control: Control) => control.isConnected && !control.matches(':disabled');
