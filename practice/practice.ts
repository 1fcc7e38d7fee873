// Starts the application at a casino on this machine. Needs no account, no network and no money.
//
//   npm run practice                                         runs until the last window is closed
//   npm run practice -- --game dice                          opens the window of this game
//   npm run practice -- --headless --game dice --bets 20     plays without a display and compares the books
//   npm run practice -- --headless --game all --bets 20      plays all games, with a line for each
import { parseArgs } from 'node:util';
import '../scripts/output.mjs';
import { announceChallenges } from '../simulator/announcer.ts';
import { startTrusting } from '../simulator/trust.ts';
import { GAMES, type Game, getGame } from '../src/common/games.ts';
import { next } from '../src/common/signal.ts';
import type { ShellWindow } from '../src/shell/shell.ts';
import { type Playing, startPlaying } from './application.ts';
import { drive, type PageHandle } from './page-handle.ts';
import { type Books, compare, isRight, type PlayOptions, playRun, summarize } from './play-run.ts';
import { typeAmount } from './sample.ts';
import { SAMPLES } from './samples.ts';
import { until } from './until.ts';

const { values } = parseArgs({
  options: {
    headless: { type: 'boolean', default: false },
    game: { type: 'string' },
    bets: { type: 'string' },
    amount: { type: 'string', default: '1' },
  },
});

const SPORT_BETS_A_SECOND = 5;
const CURRENCY = 'usdt';
const GAMES_AT_ONCE = 5;

const bets = Number(values.bets ?? (values.headless ? 20 : 0));
const wanted = values.game ?? (bets ? 'dice' : null);
if (!Number.isInteger(bets) || bets < 0) {
  console.error('--bets takes a whole number.');
  process.exit(2);
}

// The main process reads the channel of the challenges, so it must trust the casino's certificate.
await startTrusting(import.meta.url);
const play = await startPlaying({
  headless: values.headless,
  challenges: 'stream',
  settings: { scripts: { enabled: true, docsUrl: '', communityUrl: '' } },
  // Without a display, nobody watches the rounds of crash and slide, so they are faster.
  simulator: { pace: values.headless ? 40 : 1 },
}).catch(({ message }: Error) => {
  console.error(message);
  process.exit(1);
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
    await practiseAll(play);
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

/**
 * Plays several games at a time, the long ones first. The bet interval is long enough for a busy window to
 * list each bet: it draws only the latest 50.
 */
async function practiseAll(play: Playing): Promise<void> {
  const { home, simulator } = play;
  await home.click('[aria-label="Main navigation"] button:nth-child(3)');
  await home.type('#settingsBetInterval', '50');
  await home.click('#settingsSave');
  const ids = await home.run(() =>
    [...document.querySelectorAll<HTMLElement>('.game-card:enabled')].map((card) => card.dataset.game),
  );
  const isLong = ({ course }: Game) => course === 'live' || course === 'steps';
  const games = GAMES.filter(({ cardId }) => ids.includes(cardId));
  const waiting = [...games.filter(isLong), ...games.filter((game) => !isLong(game))];
  // The home window has only one mouse, so the games are opened one after another.
  let opened: Promise<unknown> = Promise.resolve();
  const playInTurn = async () => {
    for (let game = waiting.shift(); game; game = waiting.shift()) {
      const page = opened.then(() => openGame(play, game!));
      opened = page;
      await practiseBriefly(play, game, await page);
    }
  };
  await Promise.all(Array.from({ length: GAMES_AT_ONCE }, playInTurn));
  const balance = `${Number(simulator.account.balanceText(CURRENCY)).toFixed(8)} ${CURRENCY.toUpperCase()}`;
  const isShown = (text: string) => document.querySelector('.balance-amount')?.textContent === text;
  await home.waitFor(isShown, balance);
  console.log(`${'Balance'.padEnd(22)}${balance}, on the home screen and in the casino's books`);
}

/** Plays a game and prints the result in one line. */
async function practiseBriefly(play: Playing, game: Game, page: PageHandle): Promise<void> {
  const said = await practise(play, game, page, () => {}, game.id).then(summarize, (error) => {
    process.exitCode = 1;
    return String(error);
  });
  console.log(`${game.title.padEnd(22)}${said}`);
  page.window.close();
}

async function practise(
  play: Playing,
  game: Game,
  page: PageHandle,
  tell: PlayOptions['tell'],
  only?: string,
): Promise<Books> {
  const begin = async (_: PageHandle, amount: string) => {
    await (SAMPLES.get(game.id)?.begin ?? typeAmount)(page, amount);
    await page.run(unsetStopRules);
  };
  const books = await playRun(page, play.simulator, {
    ...{ bets, amount: values.amount, currency: CURRENCY },
    ...{ begin, tell, only },
  });
  if (!isRight(books)) process.exitCode = 1;
  return books;
}

/** Runs in the page. Only the bet count may end the run, but some games begin with a stop rule. */
function unsetStopRules(): void {
  for (const box of document.querySelectorAll<HTMLInputElement>(
    '.dice-start-button ~ * :checked[type="checkbox"]',
  ))
    box.click();
}

/** Opens a game with a click on its card in the home window. */
async function openGame({ home, shell }: Playing, { cardId, title }: Game): Promise<PageHandle> {
  await home.click(`.game-card[data-game="${cardId}"]`);
  const isOurs = ({ url }: ShellWindow) =>
    new URL(url || 'about:blank').searchParams.get('gameId') === cardId;
  return drive(await until(() => shell.windows.find(isOurs), `No window has opened for ${title}.`));
}
