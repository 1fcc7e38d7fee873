import { element, setDisabled } from '../dom.ts';
import { CHECK_ADVICE } from './check-page.ts';
import { SIGN_IN_ADVICE } from './stranger.ts';

/** Shows the casino's own site in a window beside ours. Resolves when it has loaded. */
export function openCasinoSite(host: string): Promise<true> {
  return vornMessages.request('casino-view:open', host);
}

/** Whether a message asks for something that only the player can do, at the casino's site. */
export const leadsToSite = (text: string) =>
  [CHECK_ADVICE, SIGN_IN_ADVICE].some((advice) => text.includes(advice));

/** Stands beside such a message. */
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
