export type UpdateCheckResult =
  | {
      readonly ok: true;
      readonly currentVersion: string;
      readonly updateAvailable: boolean;
      readonly version: string;
      readonly url: string;
      readonly title: string;
      readonly notes: string;
      readonly changelog: readonly string[];
    }
  | {
      readonly ok: false;
      readonly currentVersion: string;
      readonly updateAvailable: false;
      readonly error: string;
    };

export interface UpdaterStatus {
  readonly stage: 'preparing' | 'downloading' | 'launching' | 'error';
  /** In whole percent. Null: not known. */
  readonly progress: number | null;
  readonly message: string;
}

export type InstallResult = { readonly ok: true } | { readonly ok: false; readonly error: string };
