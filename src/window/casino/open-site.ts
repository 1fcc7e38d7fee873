import { element, setDisabled } from '../dom.ts';

/** Opens the casino's own site in another window. Resolves when it has loaded. */
export function openCasinoSite(host: string): Promise<true> {
  return vornMessages.request('casino-view:open', host);
}

/** Stands beside messages that ask the player to do something on the casino's site. */
export function createSiteButton(apiUrl: string): HTMLButtonElement {
  const button = element('button', { class: 'button', type: 'button' }, 'Open the casino');
  button.addEventListener('click', async () => {
    setDisabled(button, true);
    // The site's own window shows whether it has loaded.
    await openCasinoSite(new URL(apiUrl).host).catch(() => {});
    setDisabled(button, false);
  });
  return button;
}
