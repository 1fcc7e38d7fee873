import { challengeSetup } from '../kit/challenge.ts';

export const prepareChallenge = challengeSetup({}, () => ({ settings: { mayRaise: false } }));
