import { challengeSetup } from '../kit/challenge.ts';

export const setupFor = challengeSetup({}, () => ({ settings: { mayRaise: false } }));
