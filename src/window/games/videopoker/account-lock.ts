/** `asking`: the answer comes in a moment. `taken`: by another window. */
type Hold = 'free' | 'asking' | 'ours' | 'taken' | 'missing';

export interface AccountLock {
  readonly hold: Hold;
  /** True: this window alone may play now. It stays so until `release`, or until the window has gone. */
  take(): Promise<boolean>;
  release(): void;
}

/** One lock for all windows of an account. The browser gives it back when its window goes, however it goes. */
export function createAccountLock(name: string, locks: LockManager | undefined): AccountLock {
  let hold: Hold = locks ? 'free' : 'missing';
  let letGo = () => {};

  return {
    get hold() {
      return hold;
    },
    take() {
      if (!locks || hold === 'asking') return Promise.resolve(false);
      if (hold === 'ours') return Promise.resolve(true);
      hold = 'asking';
      return new Promise((resolve) => {
        const request = locks.request(name, { ifAvailable: true }, (lock) => {
          hold = lock ? 'ours' : 'taken';
          resolve(lock !== null);
          return lock && new Promise<void>((done) => (letGo = done));
        });
        request.catch(() => {
          hold = 'missing';
          resolve(false);
        });
      });
    },
    release() {
      if (hold !== 'ours' && hold !== 'taken') return;
      letGo();
      hold = 'free';
    },
  };
}
