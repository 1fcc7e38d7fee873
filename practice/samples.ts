import { readFolder } from '../simulator/folder.ts';
import type { Sample } from './sample.ts';

/** By game id. */
export const SAMPLES = await readFolder<Sample>(new URL('./games/', import.meta.url));
