import { clamp } from '../../common/clamp.ts';
import type { UpdateCheckResult, UpdaterStatus } from '../../common/updates.ts';
import { byId, setDisabled } from '../dom.ts';
import { createOverlay } from './overlay.ts';

const PREPARING = 'Preparing the update...';
const FAILED = 'The update could not be installed.';

/** Called once at the start. Offers the player a newer version if there is one. */
export async function checkForUpdate(): Promise<void> {
  try {
    const result = await vornMessages.request('updater:check');
    if (result.ok && result.updateAvailable) showUpdateOverlay(result);
  } catch (error) {
    console.warn('Update check failed:', error);
  }
}

function showUpdateOverlay({ currentVersion, version, url }: UpdateCheckResult & { ok: true }): void {
  const status = byId('updateStatus');
  const progress = byId('updateProgress');
  const fill = byId('updateProgressFill');
  const later = byId<HTMLButtonElement>('updateLaterButton');
  const install = byId<HTMLButtonElement>('updateInstallButton');
  const overlay = createOverlay(byId<HTMLDialogElement>('updateOverlay'), () => !install.disabled);

  const say = (text: string) => {
    status.textContent = text;
    status.hidden = text === '';
  };
  const setInstalling = (isInstalling: boolean) => {
    for (const button of [later, install]) setDisabled(button, isInstalling);
  };
  const showStatus = ({ message, progress: percent }: UpdaterStatus) => {
    say(message);
    if (percent === null) return;
    progress.hidden = false;
    fill.style.width = `${clamp(percent, 0, 100)}%`;
  };

  byId('updateCurrentVersion').textContent = currentVersion || '-';
  byId('updateVersion').textContent = version || '-';
  vornMessages.listen('updater:status', showStatus);
  later.addEventListener('click', overlay.close);
  install.addEventListener('click', async () => {
    setInstalling(true);
    showStatus({ stage: 'preparing', progress: 0, message: PREPARING });
    const reply = await vornMessages
      .request('updater:download-and-install', { url })
      .catch((error: Error) => ({ ok: false, error: error.message }) as const);
    if (reply.ok) return; // The application is about to quit.
    setInstalling(false);
    say(reply.error || FAILED);
  });
  overlay.open();
}
