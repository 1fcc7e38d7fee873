import { wayChallenge } from '../kit/challenge.ts';
import { TOWERS } from './model.ts';

export const setupFor = wayChallenge(TOWERS);
