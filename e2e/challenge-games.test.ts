import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { ANNOUNCED } from '../simulator/announcer.ts';
import type { LedgerBet } from '../simulator/ledger.ts';
import { startTrusting } from '../simulator/trust.ts';
import { type GameId, getGame } from '../src/common/games.ts';
import { next } from '../src/common/signal.ts';

await startTrusting(import.meta.url);

let play: Playing;
before(async () => {
  play = await startPlaying({ challenges: 'stream' });
  await play.signIn();
  await play.home.click('[aria-controls="challengesSection"]');
  await play.home.click('.challenges-auto-option input');
});
after(() => play.stop());

const endsWith = (digit: string) => (bet: LedgerBet) => bet.iid.endsWith(digit);
const pays = (least: number) => (bet: LedgerBet) => bet.payoutMultiplier >= least;

/** What else must be true of the bet that was sent in. It must also have won. */
const PROOFS: Partial<Record<GameId, (bet: LedgerBet) => boolean>> = {
  plinko: (bet) => pays(2)(bet) && /[02468]$/.test(bet.iid),
  dice: endsWith('5'),
  primedice: endsWith('7'),
  limbo: pays(5),
  wheel: ({ payoutMultiplier, state }) => payoutMultiplier === 1.5 && state.segments === 30,
  keno: ({ payoutMultiplier, state }) => payoutMultiplier >= 3 && state.risk === 'low',
  mines: ({ state }) => state.minesCount === 3 && (state.rounds as unknown[]).length === 2,
  roulette: ({ state }) => [1, 3, 5, 7, 9].includes(state.result as number),
  hilo: ({ state }) => (state.rounds as unknown[]).length === 2,
  videopoker: pays(2),
  dragontower: ({ state }) => state.difficulty === 'easy' && (state.playerRounds as unknown[]).length === 2,
  chicken: ({ payoutMultiplier, state }) => payoutMultiplier > 1.5 && state.difficulty === 'easy',
  pump: pays(2.01),
  snake: pays(2),
  diamonds: pays(2),
  cases: ({ payoutMultiplier, state }) => payoutMultiplier >= 2 && state.difficulty === 'medium',
  tarot: pays(2),
  flip: ({ state }) => String(state.flips) === 'heads,tails',
  rockpaperscissors: ({ payoutMultiplier, state }) =>
    payoutMultiplier === 3.92 && [...(state.playerRounds as string[])].sort().join() === 'paper,rock',
  moles: ({ state }) => state.molesCount === 3 && (state.rounds as unknown[]).length === 2,
  darts: ({ payoutMultiplier }) => payoutMultiplier >= 1.5,
  drill: ({ payoutMultiplier, state }) => payoutMultiplier >= 2 && state.pick === 2,
  packs: pays(2),
  bars: ({ payoutMultiplier, state }) => payoutMultiplier >= 2 && (state.tiles as unknown[]).length >= 2,
  baccarat: ({ state }) => state.result === 'player',
  samurai: pays(2),
  scarab: pays(2),
  tomeoflife: pays(2),
};

/** Waits until the run of the game has ended, and returns what the home window says. */
function readOutcome(game: string): Promise<string> {
  const look = (name: string) => {
    const isShown = document.querySelector('.challenge-card.active h3')?.textContent === name;
    const doing = document.querySelector('.challenges-doing')?.textContent ?? '';
    return isShown && /^(?:Waiting|Your turn)/.test(doing) ? doing : null;
  };
  return play.home.waitFor(look, game).catch(async () => {
    assert.fail(`No end: ${await play.home.text('.challenges-doing')}`);
  });
}

for (const [title, rules] of ANNOUNCED) {
  const { id } = getGame(title, 'announcement')!;
  test(`${title}: ${rules}`, async () => {
    const { shell, simulator } = play;
    const { channel, casino, ledger } = simulator;
    const said = casino.chat.length;
    const placed = ledger.bets.length;
    channel.publish('Stake Vizirivar Challenge begins in 1 minute! Min bet $0.10', 1);
    channel.publish(`Let the Vizirivar Challenge begin!\nGame 1: ${title}\n${rules}`);
    assert.match(await readOutcome(title), /You have finished this game/);

    const { message } = casino.chat.at(-1)!;
    const bet = ledger.bets.find(({ iid }) => iid.replace('house:', 'casino:') === message)!;
    assert.deepEqual([casino.chat.length, bet.game], [said + 1, id]);
    assert.ok(Number(bet.payout) > Number(bet.amount) && (PROOFS[id]?.(bet) ?? true), JSON.stringify(bet));
    assert.ok(ledger.bets.slice(placed).every(({ amount }) => Number(amount) === 0.1));

    // The application leaves the window of the previous game open.
    for (const window of shell.windows.slice(1, -1)) {
      const closed = next(window.closed);
      window.close();
      await closed;
    }
  });
}
