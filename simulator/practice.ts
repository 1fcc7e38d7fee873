// The application, signed in at a casino that runs on this machine. No account, no network, no money.
//
//   npm run practice                                         until the last window is closed
//   npm run practice -- --game dice                          with this game's window open
//   npm run practice -- --headless --game dice --bets 20     without a display: plays, compares the books, ends
import { setTimeout as pause } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { type Playing, startPlaying } from '../e2e/application.ts';
import { drive, type PageHandle } from '../e2e/page-handle.ts';
import { next } from '../src/common/signal.ts';
import { compare, isRight, playRun } from './play-run.ts';

const { values } = parseArgs({
  options: {
    headless: { type: 'boolean', default: false },
    game: { type: 'string' },
    bets: { type: 'string' },
    amount: { type: 'string', default: '1' },
  },
});
/** What a player must choose before a game lets him start. */
const FIRST_CHOICE: Readonly<Record<string, string>> = { keno: '.keno-cell' };

const bets = Number(values.bets ?? (values.headless ? 20 : 0));
const game = values.game ?? (bets ? 'dice' : null);
if (!Number.isInteger(bets) || bets < 0) {
  console.error('--bets takes a whole number.');
  process.exit(2);
}

const play = await startPlaying({ headless: values.headless });
const closed = next(play.shell.allWindowsClosed);
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => play.stop().finally(() => process.exit(130)));
}

try {
  await play.signIn();
  console.log(
    `Signed in as ${play.simulator.account.name} at ${play.simulator.url}, a casino on this machine.`,
  );
  const page = game && (await openGame(play, game));
  if (page && bets) {
    const choice = game && FIRST_CHOICE[game];
    if (choice) await page.click(choice);
    const run = { bets, amount: values.amount, currency: 'usdt', tell: console.log };
    const books = await playRun(page, play.simulator, run);
    console.log(`${books.end}\n\n${compare(books)}`);
    if (!isRight(books)) process.exitCode = 1;
  }
  if (!values.headless) await closed;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  await play.stop();
}

/** Clicks the game's card on the home screen. */
async function openGame({ home, shell }: Playing, id: string): Promise<PageHandle> {
  const known = shell.windows.length;
  await home.click(`.game-card img[src$="/${id}.svg"]`);
  const window = await until(() => shell.windows[known], `No window has opened for ${id}.`);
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
