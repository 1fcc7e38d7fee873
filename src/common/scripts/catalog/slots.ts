/*
 * Defines three slot games. Two share one definition with a choice of 1 to 20 lines, which
 * `request` copies into the bet body. The third has no settings and no `request`, so
 * `projectDecision` passes its staked body on as it is.
 */
import { integer } from '../schema.ts';
import { entry } from './entry.ts';
import { atLeast } from './example.ts';
import { notOffered } from './variables.ts';

const spin = (title: string, ...tips: readonly string[]) =>
  atLeast(5, `Spin ${title}`, 'Bonus rounds belong to the bet that brought them.', ...tips);

/**
 * This part has no `variables`, so each game that spreads it adds its own.
 */
const lines = (title: string) => ({
  title,
  description: 'Spins five reels. Bonus rounds belong to the same bet.',
  fields: { lines: integer(1, 20) },
  starter: { lines: 10 },
  resultFields: ['payoutMultiplier'],
  request: ({ lines }: { readonly lines: number }, body: object) => ({ ...body, lines }),
  example: spin(title, 'Change lines from 1 to 20.'),
});

export const tomeoflife = entry({
  ...lines('Tome of Life'),
  variables: {
    first: { lines: 10, bonusBuy: false },
    refuse: (values) => notOffered(values, 'bonusBuy'),
  },
});

export const scarab = entry({ ...lines('Scarab Spin'), variables: { first: { lines: 10 } } });

export const samurai = entry({
  title: 'Blue Samurai',
  description: 'Spins five reels. The window plays the bonus rounds that a bet includes.',
  isSequential: true,
  resultFields: ['payoutMultiplier'],
  example: spin('Blue Samurai'),
});
