import { wayChallenge } from '../kit/challenge.ts';
import { ROADS } from './roads.ts';

export const setupFor = wayChallenge(ROADS);
