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
  /** Null: nobody can tell. */
  readonly isSigned?: SignatureCheck | null;
}

/** Asks the maker's server for a newer version, and installs it when the player wants it. */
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
      // Without a check of its signature no installer is started, so none is offered.
      const updateAvailable = isSigned !== null && compareVersions(update.version, currentVersion) === 1;
      return { ok: true, currentVersion, updateAvailable, ...update };
    } catch (error) {
      return { ok: false, currentVersion, updateAvailable: false, error: reasonOf(error) };
    }
  };

  const install = async (wanted: string): Promise<void> => {
    const address = wanted.trim() || settings.installerUrl;
    sendUpdaterStatus('preparing', 0, 'Preparing the update...');
    // Everybody may write where temporary files lie. In a new folder of our own nobody can exchange what was checked.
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
    // A window that still prepares its close does not hold up the installer.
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

/** Of a broken line `fetch` says only that it failed; the cause says how. */
function reasonOf(error: unknown): string {
  return messageOf(asError(error).cause ?? error) || messageOf(error);
}

/** What installs by itself. The system would open a signed program as a page or a script if its name ended so. */
const INSTALLER = /\.(exe|msi|pkg|dmg)$/i;

/** The last piece of the address, as far as its letters mean nothing to any system. Empty unless it names an installer. */
export function safeFileName(address: string): string {
  const name = new URL(address).pathname.split('/').at(-1) ?? '';
  return INSTALLER.test(name) ? name.replace(/%[0-9a-f]{2}|[^\w.-]/gi, '_').slice(-100) : '';
}
