/*
 * Runs an endless series of challenges in the simulator's channel: a notice, then one message
 * edited in place while three games are revealed and filled with winners in turn. Winner counts
 * grow with time and with new messages in the casino's chat, so the progress depends on both the
 * channel and the casino. The loop has no exit of its own: aborting the signal rejects the pause
 * in progress, which ends the returned promise.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Simulator } from './simulator.ts';

/** A challenge for each game. A minute of betting is enough to win it. */
export const ANNOUNCED: readonly (readonly [title: string, rules: string])[] = [
  ['Plinko', 'Hit at least 2x\nYour Bet ID must be even'],
  ['Dice', 'Win the bet\nYour Bet ID must end with 5'],
  ['Limbo', 'Hit at least 5x'],
  ['Wheel', 'Hit 1.5x on medium risk with 30 segments'],
  ['Keno', 'Hit at least 3x on low risk'],
  ['Primedice', 'Win the bet\nYour Bet ID must end with 7'],
  ['Mines', 'Mines: 3. Collect 2 diamonds'],
  ['Roulette', 'Hit a red number from 1 to 10'],
  ['Blackjack', 'Win the bet'],
  ['Hilo', 'Higher or Same 2 times in a row'],
  ['Video Poker', 'Two pairs'],
  ['Coin Flip', 'Hit the following pattern: 🟡🔷'],
  ['Rock Paper Scissors', 'Win with 1 rock and 1 paper in any order'],
  ['Moles', 'Hit 2 moles in a row with 3 moles'],
  ['Dragon Tower', 'Collect 2 eggs in a row on easy mode'],
  ['Chicken', 'Hit more than 1.5x on easy difficulty'],
  ['Pump', 'Pump over 2x'],
  ['Snakes', 'Hit at least 2x'],
  ['Diamonds', 'Hit at least 2x'],
  ['Darts', 'Hit at least 1.5x on easy difficulty'],
  ['Drill', 'Choose the yellow circle and hit at least 2x'],
  ['Packs', 'Hit at least 2x in total'],
  ['Cases', 'Get 2x or higher, play on medium difficulty'],
  ['Bars', 'You can choose 2-4 bars. Hit at least 2x on easy difficulty'],
  ['Tarot', 'Hit at least 2x'],
  ['Baccarat', 'Win on Player'],
  ['Blue Samurai', 'Win at least 2x'],
  ['Scarab Spin', 'Win at least 2x'],
  ['Tome of Life', 'Win at least 2x'],
];
const CAPACITY = 5;
const COUNTDOWN_MS = 60_000;
/** The time between two wins of the other players. */
const WIN_MS = 40_000;

/**
 * Announces challenges one after another, as the casino does, until `signal` aborts. `from`: the index in
 * `ANNOUNCED` of the first game.
 */
export async function announceChallenges(
  { channel, casino }: Simulator,
  signal: AbortSignal,
  from = 0,
): Promise<void> {
  const wait = (ms: number) => pause(ms, undefined, { signal });
  // Each challenge starts three games further on. With 29 entries, the one from 27 shows 27, 28
  // and 0, and the next starts at 1, so later passes group the games differently.
  for (let first = from; ; first = (first + 3) % ANNOUNCED.length) {
    channel.publish('Stake Vizirivar Challenge begins in 1 minute!\nMin bet: $0.10 USD');
    await wait(COUNTDOWN_MS);
    const games = [0, 1, 2].map((place) => ANNOUNCED[(first + place) % ANNOUNCED.length]!);
    const winners = [0, 0, 0];
    // Games after `active` stay hidden. Passing 3 reveals all of them with their final counts.
    const write = (active: number) =>
      `Let the Vizirivar Challenge begin!\n${games
        .map(([title, rules], place) =>
          place > active
            ? `Game ${place + 1}: To be revealed`
            : `Game ${place + 1}: ${title}\n${rules}\nWinners (${winners[place]}/${CAPACITY})`,
        )
        .join('\n\n')}`;
    const id = channel.publish(write(0));
    for (let active = 0; active < games.length; active++) {
      const posted = casino.chat.length;
      // Each wait adds one winner, and so does each chat message since this game began: two waits
      // and one message give 3. The cap stops several messages at once from showing more than 5.
      for (let others = 0; winners[active]! < CAPACITY; ) {
        channel.edit(id, write(active));
        await wait(WIN_MS);
        others += 1;
        winners[active] = Math.min(CAPACITY, others + casino.chat.length - posted);
      }
    }
    // The loop leaves before it shows a full count, so the last game's fifth winner appears only
    // through this edit.
    channel.edit(id, write(games.length));
    await wait(COUNTDOWN_MS);
  }
}
