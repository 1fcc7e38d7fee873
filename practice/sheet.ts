// Takes the picture in the README, which shows all games during a run.
//
//   node --import tsx practice/sheet.ts images/games.webp
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { HOME_CARDS } from '../src/common/games.ts';
import { type Playing, startPlaying } from './application.ts';
import { closeBrowser, openPage } from './harness.ts';
import { typeAmount } from './sample.ts';
import { SAMPLES } from './samples.ts';
import { startCopying } from './sports-page.ts';

const [out = 'screenshots/games.webp'] = process.argv.slice(2);
const SIZE = { width: 640, height: 740 };
const COLUMNS = 8;
const GAP = 8;
const AT_ONCE = 8;
/** The bet interval. The animations of a result end before the next one comes. */
const PACE_MS = 2000;
const PATIENCE_MS = 45_000;

/** Runs in the page. Whether the latest of at least three bets has won, or a round has passed 1.5x. */
function isAtItsBest(): boolean {
  const round = document.querySelector('#crashMultiplier, .slide-readout');
  if (round) return Number.parseFloat(round.textContent) > 1.5;
  const rows = document.querySelectorAll('.originals-results-row');
  return rows.length > 2 && rows[0]!.matches('.result-win');
}

async function takePicture(play: Playing, id: string, name: string, path: string): Promise<void> {
  const page = await play.openGame(id, { gameName: name, betIntervalMs: PACE_MS });
  await page.resize(SIZE);
  if (id === 'sports') {
    await startCopying(page);
    // The window may not have subscribed to the feed yet, so the bets are spread over some time.
    for (let bets = 0; bets < 40; bets++) {
      play.simulator.sports.bustle(1);
      await pause(PACE_MS / 10);
    }
  } else {
    await (SAMPLES.get(id)?.begin ?? typeAmount)(page, '1.5');
    await page.run(() => {
      for (const box of document.querySelectorAll<HTMLInputElement>('.dice-basic-controls :checked')) {
        if (box.labels?.[0]?.textContent?.startsWith('Stop')) box.click();
      }
    });
    await page.click('.dice-start-button');
    await page.run(() => document.querySelector('.game-shell-content')!.scrollTo(0, 0));
    const end = Date.now() + PATIENCE_MS;
    while (Date.now() < end && !(await page.run(isAtItsBest))) await pause(50);
    await pause(PACE_MS / 2);
  }
  await page.screenshot(path);
  page.window.close();
}

const folder = mkdtempSync(join(tmpdir(), 'vorn-sheet-'));
const play = await startPlaying();
try {
  await play.signIn();
  const pathOf = (id: string) => join(folder, `${id}.png`);
  const waiting = [...HOME_CARDS];
  const takeNext = async (): Promise<void> => {
    const card = waiting.shift();
    if (!card) return;
    await takePicture(play, card.id, card.name, pathOf(card.id));
    await takeNext();
  };
  await Promise.all(Array.from({ length: AT_ONCE }, takeNext));

  const width = SIZE.width / 2;
  const pictures = HOME_CARDS.map(({ id }) => {
    const data = readFileSync(pathOf(id)).toString('base64');
    return `<img width="${width}" src="data:image/png;base64,${data}" alt="">`;
  });
  const sheet = await openPage({ html: `<main>${pictures.join('')}</main>` });
  await sheet.run(
    (columns, gap) => {
      const { style } = document.querySelector('main')!;
      Object.assign(style, { display: 'grid', padding: gap, gap, gridTemplateColumns: columns });
    },
    `repeat(${COLUMNS}, ${width}px)`,
    `${GAP}px`,
  );
  await sheet.waitFor(() => [...document.images].every((picture) => picture.complete));
  const rows = Math.ceil(HOME_CARDS.length / COLUMNS);
  await sheet.screenshot(out, {
    width: COLUMNS * (width + GAP) + GAP,
    height: rows * (SIZE.height / 2 + GAP) + GAP,
  });
  console.log(out);
} finally {
  await closeBrowser();
  await play.stop();
  rmSync(folder, { recursive: true });
}
