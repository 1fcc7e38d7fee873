/*
 * Builds a slot from the shared `lineSlot`, addressed by a mutation.
 */
import { lineSlot } from '../line-slot.ts';

export const tomeoflife = lineSlot({ title: 'Tome of Life', mutation: 'slotsTomeOfLifeBet' });
