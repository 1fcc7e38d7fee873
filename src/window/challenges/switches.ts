import { recall, remember } from '../remember.ts';

/** Every window shares the storage, and hears what another one changes there. */
const KEYS = { play: 'vornChallengesAuto', post: 'vornOriginalsChallengesPostId' } as const;

/** The switches of the home window: to play challenges, and to send in the number of a bet. */
export type ChallengeSwitch = keyof typeof KEYS;

export function keepSwitch(name: ChallengeSwitch, isOn: boolean): void {
  remember(KEYS[name], String(isOn));
}

/** On, until the player has turned it off. */
export function isPostingOn(): boolean {
  return recall(KEYS.post) !== 'false';
}

/** Tells of the switches that are turned in another window, until `signal` ends it. */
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
