import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Clock, systemClock } from '../../common/clock.ts';
import { asError, messageOf } from '../../common/errors.ts';
import type { InstallResult, UpdateCheckResult, UpdaterStatus } from '../../common/updates.ts';
import type { Shell } from '../../shell/shell.ts';
import type { Fetch } from '../fetch.ts';
import { type Hub, push } from '../hub.ts';
import type { Settings } from '../settings.ts';
import { version as currentVersion } from '../version.ts';
import type { Windows } from '../windows.ts';
import { downloadFile, fetchUrlBuffer } from './download.ts';
import { compareVersions, normalizeUpdatePayload } from './manifest.ts';
import { type SignatureCheck, signatureCheck } from './signature.ts';

const QUIT_AFTER_MS = 250;

export interface UpdaterOptions {
  readonly shell: Pick<Shell, 'openFile'>;
  readonly hub: Pick<Hub, 'answer'>;
  readonly windows: Windows;
  readonly settings: Settings['updates'];
  readonly quit: () => void;
  readonly fetch?: Fetch;
  readonly clock?: Clock;
  /** Null: signatures can't be checked here. */
  readonly isSigned?: SignatureCheck | null;
}

/** Asks the maker's server for a newer version, and installs it if the player agrees. */
export function installUpdater(options: UpdaterOptions): void {
  const { shell, hub, windows, settings, quit } = options;
  const { fetch = globalThis.fetch, clock = systemClock } = options;
  const { isSigned = signatureCheck(settings.publisher) } = options;

  const sendUpdaterStatus = (stage: UpdaterStatus['stage'], progress: number | null, message: string) => {
    if (windows.mainWindow) push(windows.mainWindow, 'updater:status', { stage, progress, message });
  };

  const check = async (): Promise<UpdateCheckResult> => {
    try {
      if (!settings.manifestUrl) throw new Error('No address for updates is set.');
      const manifest: unknown = JSON.parse(
        (await fetchUrlBuffer(fetch, settings.manifestUrl)).toString('utf8'),
      );
      const update = normalizeUpdatePayload(manifest, settings.installerUrl);
      // An installer is only started after a check of its signature. Without the check, no update is offered.
      const updateAvailable = isSigned !== null && compareVersions(update.version, currentVersion) === 1;
      return { ok: true, currentVersion, updateAvailable, ...update };
    } catch (error) {
      return { ok: false, currentVersion, updateAvailable: false, error: reasonOf(error) };
    }
  };

  const install = async (wanted: string): Promise<void> => {
    const address = wanted.trim() || settings.installerUrl;
    sendUpdaterStatus('preparing', 0, 'Preparing the update...');
    // In the temporary folder itself, other users could replace the installer after the check.
    const folder = await mkdtemp(join(tmpdir(), `${settings.downloadFolder}-`));
    try {
      const file = join(folder, `${clock.now()}-${safeFileName(address) || settings.installerFile}`);
      await downloadFile(fetch, address, file, (percent) =>
        sendUpdaterStatus(
          'downloading',
          percent,
          `Downloading update...${percent === null ? '' : ` ${percent}%`}`,
        ),
      );
      if (!(await isSigned?.(file))) throw new Error('The installer failed verification.');
      sendUpdaterStatus('launching', 100, 'Starting the installer...');
      const trouble = await shell.openFile(file);
      if (trouble) throw new Error(trouble);
    } catch (error) {
      await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
      throw error;
    }
  };

  const makeWay = () => {
    const { mainWindow } = windows;
    for (const window of windows.open) if (window !== mainWindow) window.close();
    mainWindow?.hide();
    // The installer doesn't wait for windows that are still preparing to close.
    clock.after(QUIT_AFTER_MS, quit);
  };

  hub.answer('updater:check', check);
  hub.answer('updater:download-and-install', async ({ url }): Promise<InstallResult> => {
    try {
      await install(url ?? '');
    } catch (error) {
      const message = reasonOf(error);
      sendUpdaterStatus('error', null, message);
      return { ok: false, error: message };
    }
    makeWay();
    return { ok: true };
  });
}

/** `fetch` only says that it has failed. The cause says why. */
function reasonOf(error: unknown): string {
  return messageOf(asError(error).cause ?? error) || messageOf(error);
}

/** Only installers: with another ending, the system could open a signed file as a page or a script. */
const INSTALLER = /\.(exe|msi|pkg|dmg)$/i;

/** Returns an installer's file name without special characters. Empty: the address names no installer. */
export function safeFileName(address: string): string {
  const name = new URL(address).pathname.split('/').at(-1) ?? '';
  return INSTALLER.test(name) ? name.replace(/%[0-9a-f]{2}|[^\w.-]/gi, '_').slice(-100) : '';
}
