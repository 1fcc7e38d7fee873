import { wayChallenge } from '../kit/challenge.ts';
import { PUMPS } from './model.ts';

export const prepareChallenge = wayChallenge(PUMPS);
