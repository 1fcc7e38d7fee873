export interface StopManager {
  /** Starts the sound from its beginning; a page that may not play yet stays silent. */
  playSound(): void;
  /** Marks the row that stopped the run, with the sound. */
  markStop(row: HTMLElement | null | undefined): void;
}

const STOP_SOUND = 'vovad.azu';

export function createStopManager({ soundSrc = STOP_SOUND }: { soundSrc?: string } = {}): StopManager {
  let player: HTMLAudioElement | undefined;
  const playSound = () => {
    // For a sound that is held ready the browser keeps a process of its own, which it then needs only now and again.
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
