import { recall, remember } from '../remember.ts';

/** All windows share these values in local storage. */
const KEYS = { play: 'vornChallengesAuto', post: 'vornOriginalsChallengesPostId' } as const;

/** The switches of the home window: play the challenges, and post the number of a bet. */
export type ChallengeSwitch = keyof typeof KEYS;

export function keepSwitch(name: ChallengeSwitch, isOn: boolean): void {
  remember(KEYS[name], String(isOn));
}

/** Posting is on until the player turns it off. */
export function isPostingOn(): boolean {
  return recall(KEYS.post) !== 'false';
}

/** Calls `hear` when the player changes a switch in another window, until `signal` is aborted. */
export function followSwitches(
  hear: (name: ChallengeSwitch, isOn: boolean) => void,
  signal: AbortSignal,
): void {
  addEventListener(
    'storage',
    ({ key, newValue }) => {
      if (key === KEYS.play) hear('play', newValue === 'true');
      if (key === KEYS.post) hear('post', newValue !== 'false');
    },
    { signal },
  );
}
