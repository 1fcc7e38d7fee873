import { scarab } from './scarab.ts';

/** Both slots have the same window. Only their requests to the casino differ. */
export const tomeoflife = scarab;
