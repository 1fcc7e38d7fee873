import { element, setDisabled } from '../dom.ts';

/** Shows the casino's own site in a window beside ours. Resolves when it has loaded. */
export function openCasinoSite(host: string): Promise<true> {
  return vornMessages.request('casino-view:open', host);
}

/** Stands beside a message that `wantsPerson` has led to: the casino's check is the player's to pass. */
export function createSiteButton(apiUrl: string): HTMLButtonElement {
  const button = element('button', { class: 'button', type: 'button' }, 'Open the casino');
  button.addEventListener('click', async () => {
    setDisabled(button, true);
    // How the load ends is seen in the site's own window.
    await openCasinoSite(new URL(apiUrl).host).catch(() => {});
    setDisabled(button, false);
  });
  return button;
}
