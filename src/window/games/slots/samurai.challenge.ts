export { prepareChallenge } from './challenge.ts';
