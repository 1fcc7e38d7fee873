import type { Account } from '../../simulator/accounts.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { getGame } from '../../src/common/games.ts';
import type { WindowDouble } from '../../src/shell/double.ts';
import { pick, shuffle } from './chance.ts';
import type { Keyboard } from './hand.ts';
import { Home } from './home.ts';
import { type Browser, type Page, showPage } from './page.ts';
import { Player } from './player.ts';
import { SiteVisits } from './site.ts';
import type { Desktop } from './start.ts';
import type { Watch } from './watch.ts';
import { WindowWatch } from './window-watch.ts';

/** Takes the place of a game. The application then plays challenges, which needs all game windows closed. */
export const CHALLENGES = 'challenges';

/** The largest number of game windows that are open at the same time. */
const MOST_OPEN = 12;
/** How long the player uses a window, on average. */
const STAY_MS = 75_000;
const LONGEST_PLAN_MS = 20_000;
/** Rows and messages appear a moment after their bets, so a window stays open for this long. */
const LAST_LOOK_MS = 2000;
/** A run that has not ended after this time is a fault. */
const PATIENCE_MS = 240_000;

/** A game window, and its player. */
interface Seat {
  readonly game: string;
  readonly window: WindowDouble;
  readonly page: Page;
  readonly player: Player;
  readonly account: Account;
  /** What the player has done here, the latest first. */
  readonly deeds: string[];
  readonly watch: WindowWatch;
  /** When the player will leave the window. */
  readonly until: number;
  /** When the player started to leave, and when the run ended. 0: not yet. */
  leftAt: number;
  idleAt: number;
  /** The player changes nothing here until this time. */
  playsUntil: number;
}

export interface WalkerOptions {
  readonly simulator: Simulator;
  readonly desktop: Desktop;
  readonly browser: Browser;
  readonly watch: Watch;
  readonly games: readonly string[];
  readonly tell: (line: string) => void;
}

/** Simulates a player who goes from window to window, and from game to game. */
export class Walker {
  readonly #options: WalkerOptions;
  readonly #site: SiteVisits;
  readonly #keyboard: Keyboard = { at: null };
  /** The games that the player has not played yet. When none is left, all come again. */
  #deck: readonly string[] = [];
  #seats: readonly Seat[] = [];
  /** The current window. The player usually does several things there before going to another one. */
  #seat: Seat | undefined;
  #home: Home | undefined;
  /** Closes the home window and opens it again. */
  #closeHome = () => {};
  /** The account that has signed in last, or signs in next. */
  account: Account;
  #homeAt = 0;
  /** How many game windows the player likes to have open. This differs from walk to walk. */
  readonly #mostOpen: number;
  /** The application plays challenges until this time. 0: it doesn't. */
  #restsUntil = 0;

  constructor(options: WalkerOptions) {
    this.#options = options;
    const { simulator, desktop, browser, watch } = options;
    this.account = simulator.accounts[0]!;
    this.#mostOpen = Math.ceil(browser.chance() * MOST_OPEN);
    this.#site = new SiteVisits(simulator.casino, browser.chance, watch);
    desktop.opened.listen((window) => {
      if (!window.url.includes('/originals.html')) return this.#sitDown(window);
      this.#home = new Home(showPage(window, browser), this.#keyboard, browser.chance);
      window.closed.listen(() => {
        this.#home = undefined;
      });
      this.#closeHome = () => {
        window.close();
        desktop.activated.emit();
      };
    });
  }

  get isGone(): boolean {
    return this.#seats.length === 0;
  }

  /** Does one thing at random. Returns how many ms the player waits after it. */
  act(): number {
    const home = this.#home;
    if (!home) return 100;
    this.leave(({ leftAt, until }) => leftAt > 0 || Date.now() > until);
    if (!home.isSignedIn) {
      home.signIn(this.account);
      this.#tell('home', `signs in as ${this.account.name}`);
      return 3000;
    }
    if (Date.now() > this.#homeAt) {
      this.#homeAt = Date.now() + 30_000 * this.#options.browser.chance();
      this.#tell('home', this.#fiddleAtHome(home));
      return 0;
    }
    const staying = this.#seats.filter(({ leftAt }) => leftAt === 0);
    if (this.#restsUntil > 0) this.#rest(home);
    else if (staying.length < this.#mostOpen) this.#openNext(home);
    for (const { watch } of staying) watch.checkPace();
    const free = staying.filter(({ playsUntil }) => Date.now() > playsUntil);
    if (!this.#seat || !free.includes(this.#seat) || this.#isLikely(0.2)) this.#seat = this.#pick(free);
    if (!this.#seat) return 1000;
    this.#fiddle(this.#seat);
    return this.#pick([0, 50, 50, 100, 200, 600]);
  }

  /** Stops the runs of these windows, and closes each window after its last bet. Needs several calls. */
  leave(isMeant?: (seat: Seat) => boolean): void {
    // Without `isMeant`, the player leaves for good. Then challenges must also end.
    if (!isMeant) this.#home?.playChallenges(false);
    for (const seat of this.#seats) if (isMeant?.(seat) ?? true) this.#leave(seat);
  }

  /** Finishes the open hands that have no window, as the player would on the casino's site. */
  tidyUp(): void {
    this.#site.tidyUp((account, game) =>
      this.#seats.some((seat) => seat.account === account && seat.game === game),
    );
  }

  #fiddleAtHome(home: Home): string {
    const isClosing = this.#seats.length > 0 && this.#isLikely(0.1);
    if (isClosing) this.#closeHome();
    const did = isClosing ? 'closes the window, and opens it anew' : home.fiddle();
    if (isClosing || !home.isSignedIn) this.account = this.#pick(this.#options.simulator.accounts);
    return did;
  }

  #openNext(home: Home): void {
    if (this.#deck.length === 0) this.#deck = shuffle(this.#options.games, this.#options.browser.chance);
    const [next, ...rest] = this.#deck;
    if (next === CHALLENGES && this.#seats.length > 0) return;
    this.#deck = rest;
    if (next === CHALLENGES) this.#restsUntil = Date.now() + 2 * STAY_MS;
    const game = getGame(next);
    // Two windows in the same round of crash or slide could not tell equal bets apart.
    const isTaken = game?.course === 'live' && this.#seats.some((seat) => seat.game === game.id);
    if (next !== CHALLENGES && !isTaken) home.openGame(game?.cardId ?? next!);
  }

  #rest(home: Home): void {
    const isOver = Date.now() > this.#restsUntil;
    // Turning challenges on again allows bets again, even in a window that the player has stopped or leaves.
    if (home.playChallenges(!isOver && this.#isLikely(0.98)))
      for (const { player } of this.#seats) player.wantsBets = true;
    if (isOver) this.#restsUntil = 0;
  }

  #sitDown(window: WindowDouble): void {
    const { simulator, browser, watch } = this.#options;
    const page = showPage(window, browser);
    const asked = new URL(window.url).searchParams;
    const id = asked.get('gameId') ?? '';
    const game = getGame(id)?.id ?? id;
    const player = new Player(page, this.#keyboard, browser.chance);
    const deeds: string[] = [];
    const seat: Seat = {
      game,
      window,
      page,
      player,
      deeds,
      watch: new WindowWatch(watch, game, page, player, deeds),
      account: simulator.accounts.find(({ name }) => name === asked.get('userName'))!,
      until: Date.now() + STAY_MS * (0.5 + browser.chance()),
      leftAt: 0,
      idleAt: 0,
      playsUntil: 0,
    };
    this.#seats = [...this.#seats, seat];
    window.closed.listen(() => this.#rise(seat));
    setTimeout(() => page.isGone || window.loaded.emit(), 50);
  }

  #rise(seat: Seat): void {
    this.#seats = this.#seats.filter((other) => other !== seat);
    seat.page.end();
  }

  #leave(seat: Seat): void {
    const { player, window, watch } = seat;
    const { state } = player;
    seat.leftAt ||= Date.now();
    if (Date.now() - seat.leftAt > PATIENCE_MS) {
      watch.blame(`The window is still ${state}, and open.`);
      return window.end();
    }
    if (state === 'locked') this.#site.play(seat);
    else if (state !== 'idle') player.endRun();
    seat.idleAt = state === 'idle' ? seat.idleAt || Date.now() : 0;
    if (seat.idleAt === 0 || Date.now() - seat.idleAt < LAST_LOOK_MS) return;
    watch.close();
    window.close();
  }

  #fiddle(seat: Seat): void {
    const { player } = seat;
    const before = player.state;
    const isKeen = ['idle', 'paused'].includes(before) && this.#isLikely(0.4);
    const did = isKeen ? player.pressMain(1, /^(Start|Resume|Finish)/) : this.#pick(MOVES)(seat, this);
    if (!did) return;
    seat.deeds.unshift(did);
    this.#tell(seat.game, `${before}: ${did} -> ${player.state}`);
  }

  reload(seat: Seat): string {
    this.#rise(seat);
    seat.window.navigated.emit(seat.window.url);
    this.#sitDown(seat.window);
    return 'reloads the window';
  }

  makePlan(seat: Seat): string {
    if (seat.player.state !== 'idle') return '';
    seat.playsUntil = Date.now() + LONGEST_PLAN_MS * this.#options.browser.chance();
    return seat.player.makePlan();
  }

  askForSeed({ page }: Seat): string {
    const { simulator, browser } = this.#options;
    // Sometimes the new seed takes a while, and bets must wait for it.
    if (this.#isLikely(0.5)) simulator.misbehave({ on: 'RotateSeedPair', delayMs: browser.chance() * 3000 });
    page.window.VornSeedState?.reset().catch(() => {});
    return 'asks for a new seed';
  }

  visitSite(seat: Seat): string {
    return this.#site.play(seat);
  }

  #tell(who: string, what: string): void {
    this.#options.tell(`${new Date().toISOString().slice(11, 23)} ${who} ${what}`);
  }

  #isLikely(share: number): boolean {
    return this.#options.browser.chance() < share;
  }

  #pick<T>(things: readonly T[]): T {
    return pick(things, this.#options.browser.chance);
  }
}

type Move = (seat: Seat, walker: Walker) => string;

/** What the player may do in a window. A higher weight makes a move more frequent. */
const WEIGHTED: readonly (readonly [weight: number, move: Move])[] = [
  [440, ({ player }) => player.useAnything()],
  [200, ({ player }) => player.regret()],
  [50, ({ player }) => player.pressMain()],
  [10, ({ player }) => player.pressMain(2)],
  [30, ({ player }) => player.pressEscape()],
  [60, (seat, walker) => walker.makePlan(seat)],
  [30, (seat, walker) => walker.askForSeed(seat)],
  [30, (seat, walker) => walker.visitSite(seat)],
  [1, (seat, walker) => walker.reload(seat)],
  [
    1,
    ({ window }) => {
      window.close();
      return 'closes the window';
    },
  ],
];
const MOVES = WEIGHTED.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));
