// Plays hundreds of fast rounds of crash and slide, with another fault for each bet. No round may get a bet
// twice, and the rows, the statistics and the casino's books must agree.
// npm run bench -- rounds 200

import { startPlaying } from '../practice/application.ts';
import { playThroughTrouble } from '../practice/faulty-rounds.ts';
import { typeAmount } from '../practice/sample.ts';
import { SAMPLES } from '../practice/samples.ts';

const ROUNDS = Number(process.argv[3] ?? 200);

const playing = await startPlaying({ simulator: { pace: 40 } });
await playing.signIn();
for (const game of ['crash', 'slide'] as const) {
  const page = await playing.openGame(game, { betIntervalMs: 10 });
  await (SAMPLES.get(game)?.begin ?? typeAmount)(page, '0.01');
  if (game === 'slide') await page.click('#slideAddBet');
  const { doubled, booked, rows, counted } = await playThroughTrouble(playing, page, game, ROUNDS);
  console.log(
    `${game}: ${ROUNDS} requests, ${booked} bets at the casino, ${rows} rows, ${counted} counted; ${doubled} rounds bet in twice`,
  );
  if (doubled > 0 || rows !== booked || counted !== booked) process.exitCode = 1;
  page.window.close();
}
await playing.stop();
