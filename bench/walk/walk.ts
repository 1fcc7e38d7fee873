/*
 * Somebody who can't make up his mind plays our real pages, in one process and on a clock that is handed in: whatever
 * he sets, presses, takes back, closes or opens anew, `watch.ts` says what must hold. The same seed repeats it.
 */
import type { Account } from '../../simulator/accounts.ts';
import { announceChallenges } from '../../simulator/announcer.ts';
import { drawNumbers } from '../../simulator/fair.ts';
import { startSimulator } from '../../simulator/simulator.ts';
import { every } from '../../src/common/clock.ts';
import { GAMES, getGame } from '../../src/common/games.ts';
import { Emitter } from '../../src/common/signal.ts';
import { startApplication } from '../../src/main/application.ts';
import { readStart } from '../../src/main/settings.ts';
import { ShellDouble, type WindowDouble } from '../../src/shell/double.ts';
import { contextOf, startEngine } from '../../src/window/code/engine/test-engine.ts';
import { moveNextDoor } from '../hours/casino.ts';
import { pass, takeOver } from '../hours/hours.ts';
import { makeTrouble } from '../hours/trouble.ts';
import { keepFilesInMemory } from './disk.ts';
import type { Keyboard } from './hand.ts';
import { Home } from './home.ts';
import { type Browser, bundlePages, type Page, type Scripts, showPage } from './page.ts';
import { Player } from './player.ts';
import { visitSite } from './site.ts';
import { type Seat, Watch } from './watch.ts';
import { loading } from './worker.ts';

export interface Walk {
  readonly minutes: number;
  /** The same text gives the same walk again. */
  readonly seed: string;
  /** By their ids; `CHALLENGES` is the home screen's part, which plays by itself. */
  readonly games?: readonly string[];
  /** Hears of each thing that the player does. */
  readonly tell?: ((line: string) => void) | undefined;
}

export interface Walked {
  /** How many have left the windows, by their games. */
  readonly bets: Readonly<Record<string, number>>;
  /** What must not be, each in a sentence. */
  readonly faults: readonly string[];
}

const CHALLENGES = 'challenges';
const ALL = ['sports', CHALLENGES, ...GAMES.map(({ id }) => id)];
const BALANCES = { usdt: 1e9, btc: 1e9, eur: 1e9, doge: 1e9 };
/** Crash and slide would take half of his time. */
const PACE = 4;
const MOST_OPEN = 4;
/** So long he looks after one window. */
const STAY_MS = 75_000;
/** What has not come to its end by then never will. */
const PATIENCE_MS = 240_000;

export async function walk(plan: Walk): Promise<Walked> {
  const scripts = await bundlePages();
  // Later it would take its time from the true clock.
  await startEngine('', contextOf('dice'));
  const chance = drawNumbers({ serverSeedId: '', serverSeed: plan.seed, clientSeed: '' }, 0);
  const ends = [takeOver(chance), keepFilesInMemory()];
  try {
    return await play(plan, scripts, chance);
  } finally {
    for (const end of ends) end();
  }
}

/** Tells of every window that opens, whoever opens it. */
class Desktop extends ShellDouble {
  readonly opened = new Emitter<WindowDouble>();

  override openWindow(options: Parameters<ShellDouble['openWindow']>[0]): WindowDouble {
    const window = super.openWindow(options);
    setTimeout(() => this.opened.emit(window), 0);
    return window;
  }
}

interface OpenSeat extends Seat {
  readonly window: WindowDouble;
  readonly account: Account;
  readonly deeds: string[];
  /** When he has had enough of it. */
  readonly until: number;
  /** Since when he waits for its last bets. */
  leftAt: number;
}

async function play(plan: Walk, scripts: Scripts, chance: () => number): Promise<Walked> {
  const { minutes, seed, games = ALL, tell } = plan;
  const pick = <T>(things: readonly T[]) => things[Math.floor(chance() * things.length)]!;
  const watch = new Watch();
  const accounts = ['ada', 'bob'].map((name) => ({ name, balances: BALANCES }));
  const simulator = await startSimulator({ seed, accounts, pace: PACE });
  const { url: casinoUrl, host, channel, sports } = simulator;
  const fail = (error: unknown) => watch.faults.push(`${(error as Error)?.stack ?? error}`);
  const shared = { stored: new Map(), locks: new Set<string>(), pages: new Set<Page>() };
  const browser: Browser = { scripts, chance, fail, ...shared };
  const keyboard: Keyboard = { at: null };
  const shell = new Desktop(moveNextDoor(simulator, chance, watch));
  const site = visitSite(simulator, chance, (game) =>
    watch.faults.push(`${game}: a window has played a hand that was opened on the site.`),
  );

  let home: Home;
  let player = simulator.accounts[0]!;
  let seats: readonly OpenSeat[] = [];
  const sitDown = (window: WindowDouble) => {
    const page = showPage(window, browser);
    const asked = new URL(window.url).searchParams;
    const id = asked.get('gameId') ?? '';
    const seat: OpenSeat = {
      game: getGame(id)?.id ?? id,
      window,
      page,
      player: new Player(page, keyboard, chance),
      account: simulator.accounts.find(({ name }) => name === asked.get('userName'))!,
      deeds: [],
      until: Date.now() + STAY_MS * (0.5 + chance()),
      leftAt: 0,
    };
    // A challenge is played as soon as its window stands.
    seat.player.wantsBets = asked.has('challengeRunId');
    watch.follow(seat);
    seats = [...seats, seat];
    setTimeout(() => window.loaded.emit(), 50);
    window.closed.listen(() => rise(seat));
  };
  const rise = (seat: OpenSeat) => {
    seats = seats.filter((other) => other !== seat);
    seat.page.end();
  };
  shell.opened.listen((window) => {
    if (window.url.includes('/originals.html')) home = new Home(showPage(window, browser), keyboard, chance);
    else sitDown(window);
  });

  const { settings, ...folders } = readStart({ VORN_PROFILE: '/nowhere' });
  const { fetch } = globalThis;
  globalThis.fetch = async (address) => readChannel(channel, new URL(String(address)).pathname);
  const application = startApplication(shell, {
    ...folders,
    settings: {
      ...settings,
      casinoUrl,
      mirrors: [host],
      scripts: { ...settings.scripts, enabled: true },
      challenges: {
        ...settings.challenges,
        enabled: true,
        channel: channel.name,
        channelPage: casinoUrl + channel.pages,
      },
    },
  });
  globalThis.fetch = fetch;
  const ended = new AbortController();
  announceChallenges(simulator, ended.signal).catch(() => {});

  let deck: readonly string[] = [];
  /** Until when he lets the application play. */
  let watchesUntil = 0;
  const openNext = () => {
    if (deck.length === 0) deck = shuffle(games, chance);
    const [next, ...rest] = deck;
    // Challenges want no other game window.
    if (next === CHALLENGES && seats.length > 0) return;
    deck = rest;
    if (next === CHALLENGES) watchesUntil = Date.now() + STAY_MS * 2;
    else home.openGame(getGame(next)?.cardId ?? next!);
  };

  const MOVES: readonly (readonly [weight: number, move: (seat: OpenSeat) => string])[] = [
    [44, ({ player }) => player.useAnything()],
    [20, ({ player }) => player.regret()],
    [5, ({ player }) => player.pressMain()],
    [1, ({ player }) => player.pressMain(2)],
    [3, ({ player }) => player.pressEscape()],
    [1, ({ page }) => askForSeed(page)],
    [3, ({ game, account }) => site.play(account, game)],
    [
      1,
      (seat) => {
        const { window } = seat;
        rise(seat);
        window.navigated.emit(window.url);
        sitDown(window);
        return 'reloads the window';
      },
    ],
    [
      1,
      ({ window }) => {
        window.close();
        return 'closes the window';
      },
    ],
  ];
  const start = ({ player }: Seat) => player.pressMain(1, /^Start/);
  const moves = MOVES.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));

  /** He stops, and stays until the last bet is settled. */
  const leave = (seat: OpenSeat) => {
    const { player, game, account, window } = seat;
    seat.leftAt ||= Date.now();
    const { state } = player;
    if (state === 'idle') {
      if (Date.now() - seat.leftAt < 5000) return;
      watch.close(seat);
      return window.close();
    }
    if (state === 'locked') site.play(account, game);
    else player.pressMain(1, /^(Stop|Resume)/);
    if (Date.now() - seat.leftAt < PATIENCE_MS) return;
    watch.blame(seat, `The window is still ${state}.`);
    window.end();
  };

  let endTrouble = () => {};
  const chores = [
    every(20_000, () => {
      endTrouble();
      endTrouble = chance() < 0.3 ? makeTrouble(simulator, chance) : () => {};
    }),
    every(5000, () => {
      site.tidyUp((account, game) => seats.some((seat) => seat.account === account && seat.game === game));
    }),
    every(500, () => sports.bustle()),
  ];
  const say = (who: string, what: string) =>
    tell?.(`${new Date().toISOString().slice(11, 23)} ${who} ${what}`);

  await wait(500);
  const end = Date.now() + minutes * 60_000;
  let homeAt = 0;
  while (Date.now() < end) {
    for (const seat of seats)
      if (seat.leftAt || Date.now() > seat.until || deck[0] === CHALLENGES) leave(seat);
    if (!home!.isSignedIn) {
      home!.signIn(player);
      say('home', `signs in as ${player.name}`);
      await wait(3000);
      continue;
    }
    if (Date.now() > homeAt) {
      homeAt = Date.now() + 30_000 * chance();
      const did = home!.fiddle();
      if (did.includes('account')) player = pick(simulator.accounts);
      say('home', did);
      continue;
    }
    const staying = seats.filter(({ leftAt }) => !leftAt);
    if (Date.now() < watchesUntil) home!.playChallenges(chance() < 0.9);
    else if (staying.length < MOST_OPEN) openNext();
    const seat = pick(staying);
    if (!seat) {
      await wait(1000);
      continue;
    }
    const before = seat.player.state;
    const did = (before === 'idle' && chance() < 0.4 ? start : pick(moves))(seat);
    if (did) {
      seat.deeds.unshift(did);
      say(seat.game, `${before}: ${did} -> ${seat.player.state}`);
    }
    await wait(pick([0, 50, 50, 100, 200, 600]));
  }

  endTrouble();
  while (seats.length > 0) {
    for (const seat of seats) leave(seat);
    await wait(1000);
  }
  ended.abort();
  for (const stop of chores) stop();
  for (const page of [...browser.pages]) page.end();
  await application.quit();
  await simulator.stop();
  return { bets: watch.bets, faults: watch.faults };
}

function askForSeed({ window }: Page): string {
  window.VornSeedState?.reset().catch(() => {});
  return 'asks for a new seed';
}

/** The public page of the channel that announces challenges. */
function readChannel(channel: { answer(path: string, response: never): boolean }, path: string): Response {
  let init: ResponseInit = { status: 404 };
  let body = '';
  const response = {
    writeHead: (status: number, headers: Record<string, string>) => {
      init = { status, headers };
    },
    end: (text = '') => {
      body = text;
    },
  };
  channel.answer(path, response as never);
  return new Response(body, init);
}

function shuffle<T>(things: readonly T[], chance: () => number): readonly T[] {
  const drawn = things.map((thing) => ({ thing, at: chance() }));
  return drawn.sort((a, b) => a.at - b.at).map(({ thing }) => thing);
}

/** Engines take their time from the true clock: ours waits for them. */
const wait = (ms: number) =>
  pass(ms, async () => {
    while (loading.size > 0) await Promise.all(loading);
  });
