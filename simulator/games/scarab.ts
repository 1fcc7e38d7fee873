/*
 * Builds a slot from the shared `lineSlot`, addressed by a path.
 */
import { lineSlot } from '../line-slot.ts';

export const scarab = lineSlot({ title: 'Scarab Spin', path: 'slots/bet' });
