import { setTimeout as pause } from 'node:timers/promises';
import type { Simulator } from './simulator.ts';

/** Rules that a few minutes of betting fulfil. */
const GAMES: readonly (readonly [title: string, rules: string])[] = [
  ['Plinko', 'Hit at least 2x\nYour Bet ID must be even'],
  ['Dice', 'Win the bet\nYour Bet ID must end with 5'],
  ['Limbo', 'Hit at least 5x'],
  ['Wheel', 'Hit 1.5x on medium risk with 30 segments'],
  ['Keno', 'Hit at least 3x on low risk'],
  ['Primedice', 'Win the bet\nYour Bet ID must end with 7'],
];
const CAPACITY = 5;
const COUNTDOWN_MS = 60_000;
/** How long the other players need for their next win. */
const WIN_MS = 40_000;

/** Announces one challenge after another, as the casino does, until `signal` ends it. */
export async function announceChallenges({ channel, casino }: Simulator, signal: AbortSignal): Promise<void> {
  const wait = (ms: number) => pause(ms, undefined, { signal });
  for (let first = 0; ; first = (first + 3) % GAMES.length) {
    channel.publish('Stake Vizirivar Challenge begins in 1 minute!\nMin bet: $0.10 USD');
    await wait(COUNTDOWN_MS);
    const games = [0, 1, 2].map((place) => GAMES[(first + place) % GAMES.length]!);
    const winners = [0, 0, 0];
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
      for (let others = 0; winners[active]! < CAPACITY; ) {
        channel.edit(id, write(active));
        await wait(WIN_MS);
        others += 1;
        winners[active] = Math.min(CAPACITY, others + casino.chat.length - posted);
      }
    }
    channel.edit(id, write(games.length));
    await wait(COUNTDOWN_MS);
  }
}
