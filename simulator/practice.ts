// The application, signed in at a casino that runs on this machine. No account, no network, no money.
//
//   npm run practice                                         until the last window is closed
//   npm run practice -- --game dice                          with this game's window open
//   npm run practice -- --headless --game dice --bets 20     without a display: plays, compares the books, ends
//   npm run practice -- --headless --game all --bets 20      every game that can be opened, a line for each
import { setTimeout as pause } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { type Playing, startPlaying } from '../e2e/application.ts';
import { drive, type PageHandle } from '../e2e/page-handle.ts';
import { SAMPLES } from '../e2e/samples.ts';
import { GAMES, type Game, getGame } from '../src/common/games.ts';
import { next } from '../src/common/signal.ts';
import { announceChallenges } from './announcer.ts';
import { type Books, compare, isRight, playRun, type Run, summarize } from './play-run.ts';
import { startTrusting } from './trust.ts';

const { values } = parseArgs({
  options: {
    headless: { type: 'boolean', default: false },
    game: { type: 'string' },
    bets: { type: 'string' },
    amount: { type: 'string', default: '1' },
  },
});

const SPORT_BETS_A_SECOND = 5;

const bets = Number(values.bets ?? (values.headless ? 20 : 0));
const wanted = values.game ?? (bets ? 'dice' : null);
if (!Number.isInteger(bets) || bets < 0) {
  console.error('--bets takes a whole number.');
  process.exit(2);
}

// The channel of the challenges is read from outside the browser.
await startTrusting(import.meta.url);
const play = await startPlaying({
  headless: values.headless,
  challenges: 'stream',
  settings: { scripts: { enabled: true, docsUrl: '', communityUrl: '' } },
  // Nobody looks on, so nobody needs the rounds of crash and slide at their true length.
  simulator: { pace: values.headless ? 10 : 1 },
});
const ended = new AbortController();
announceChallenges(play.simulator, ended.signal).catch(() => {});
play.simulator.sports.keepBetting(SPORT_BETS_A_SECOND, ended.signal).catch(() => {});
const closed = next(play.shell.allWindowsClosed);
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => play.stop().finally(() => process.exit(130)));
}

try {
  await play.signIn();
  console.log(
    `Signed in as ${play.simulator.account.name} at ${play.simulator.url}, a casino on this machine.`,
  );
  if (wanted === 'all') {
    const ids = await play.home.run(() =>
      [...document.querySelectorAll<HTMLElement>('.game-card:enabled')].map((card) => card.dataset.game),
    );
    for (const game of GAMES.filter(({ cardId }) => ids.includes(cardId))) await practiseBriefly(play, game);
  } else if (wanted) {
    const game = getGame(wanted, 'catalog');
    if (!game) throw new Error(`There is no game "${wanted}".`);
    const page = await openGame(play, game);
    if (bets) {
      const books = await practise(play, game, page, console.log);
      console.log(`${books.end}\n\n${compare(books)}`);
    }
  }
  if (!values.headless) await closed;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  ended.abort();
  await play.stop();
}

/** Plays a game, and says in one line what came of it. */
async function practiseBriefly(play: Playing, game: Game): Promise<void> {
  const page = await openGame(play, game);
  const said = await practise(play, game, page, () => {}).then(summarize, (error) => {
    process.exitCode = 1;
    return String(error);
  });
  console.log(`${game.title.padEnd(22)}${said}`);
  page.window.close();
}

async function practise(play: Playing, game: Game, page: PageHandle, tell: Run['tell']): Promise<Books> {
  const { begin } = SAMPLES.get(game.id) ?? {};
  const run = { bets, amount: values.amount, currency: 'usdt', begin, tell };
  const books = await playRun(page, play.simulator, run);
  if (!isRight(books)) process.exitCode = 1;
  return books;
}

/** Clicks the game's card on the home screen. */
async function openGame({ home, shell }: Playing, { cardId, title }: Game): Promise<PageHandle> {
  const known = new Set(shell.windows);
  await home.click(`.game-card[data-game="${cardId}"]`);
  const window = await until(
    () => shell.windows.find((one) => !known.has(one)),
    `No window has opened for ${title}.`,
  );
  const page = drive(window);
  await next(window.loaded);
  return page;
}

async function until<T>(look: () => T, complaint: string): Promise<NonNullable<T>> {
  for (let patience = 400; patience; patience--) {
    const found = look();
    if (found) return found;
    await pause(25);
  }
  throw new Error(complaint);
}
