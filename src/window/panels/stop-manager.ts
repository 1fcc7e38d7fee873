export interface StopManager {
  /** Plays the sound from its beginning. Does nothing if the browser doesn't allow sound yet. */
  playSound(): void;
  /** Marks the row of the bet that stopped the run, and plays the sound. */
  markStop(row: HTMLElement | null | undefined): void;
}

const STOP_SOUND = 'vovad.azu';

export function createStopManager({ soundSrc = STOP_SOUND }: { soundSrc?: string } = {}): StopManager {
  let player: HTMLAudioElement | undefined;
  const playSound = () => {
    // The sound is loaded only when it is needed, because the browser runs an extra process for it.
    player ??= new Audio(soundSrc);
    player.currentTime = 0;
    player.play().catch(() => {});
  };
  return {
    playSound,
    markStop(row) {
      if (!row) return;
      row.classList.add('stop-hit');
      playSound();
    },
  };
}
