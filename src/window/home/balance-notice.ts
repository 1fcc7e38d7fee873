import { isSignedOut } from '../casino/answer.ts';
import { CHECK_ADVICE, wantsPerson, wordsOf } from '../casino/check-page.ts';
import { openCasinoSite } from '../casino/open-site.ts';
import { element, setDisabled } from '../dom.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';

const KEY_EXPIRED =
  'The casino no longer accepts your API key. Sign in with a new one. Your open games will use it too.';

/** Tells the player why the balances may be old, and offers a button that helps. `end` stops this. */
export function createBalanceNotice(
  wallet: PlayerWallet,
  server: string,
  signInAgain: () => void,
): [notice: HTMLElement, end: () => void] {
  const text = element('p');
  const help = element('button', { class: 'button', type: 'button' });
  const notice = element('div', { class: 'notice', role: 'status', hidden: true }, text, help);

  wallet.changed.listen(() => {
    const { trouble, isKnown } = wallet;
    notice.hidden = trouble === null;
    if (!trouble) return;
    const whatFor = isKnown ? 'The balances may be old' : 'The balances are not known';
    [text.textContent, help.textContent] = wantsPerson(trouble)
      ? [CHECK_ADVICE, 'Open the casino']
      : isSignedOut(trouble)
        ? [KEY_EXPIRED, 'Sign in again']
        : [`${whatFor}: ${wordsOf(trouble)}`, 'Try again'];
  });
  help.addEventListener('click', async () => {
    if (isSignedOut(wallet.trouble)) return signInAgain();
    setDisabled(help, true);
    if (wantsPerson(wallet.trouble)) await openCasinoSite(server).catch(() => {});
    else await wallet.refresh();
    setDisabled(help, false);
  });
  // The casino's site loads again when the player has passed its check.
  const end = vornMessages.listen('casino-view:state', ({ phase }) => {
    if (phase !== 'loading' && wantsPerson(wallet.trouble)) void wallet.refresh();
  });
  return [notice, end];
}
