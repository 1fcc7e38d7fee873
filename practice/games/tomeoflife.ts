import { scarab } from './scarab.ts';

/** The twin of the other line slot, but for its road to the casino. */
export const tomeoflife = scarab;
