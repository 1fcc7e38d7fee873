import { wayChallenge } from '../kit/challenge.ts';
import { PUMPS } from './model.ts';

export const setupFor = wayChallenge(PUMPS);
