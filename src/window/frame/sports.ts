import { systemClock } from '../../common/clock.ts';
import { messageOf } from '../../common/errors.ts';
import type { GameParams } from '../../common/session.ts';
import type { Signal } from '../../common/signal.ts';
import { openLiveSocket } from '../casino/bridged-socket.ts';
import { stakeGraphqlRequest } from '../casino/request.ts';
import { loadPart } from '../load-part.ts';
import { mountSidebar } from '../panels/sidebar.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { fail, loadStyles } from './loader.ts';

interface Surroundings {
  readonly params: GameParams;
  readonly wallet: PlayerWallet;
  readonly unloading: Signal<void>;
  readonly announceRunning: (running: boolean, acceptingNewBets: boolean) => void;
}

/** Sports has no betting loop. A program of its own follows the feed of all players' bets. */
export async function mountSports(content: HTMLElement, around: Surroundings): Promise<void> {
  const { params, wallet, unloading, announceRunning } = around;
  let isLeft = false;
  const stopListening = unloading.listen(() => {
    isLeft = true;
  });
  try {
    const origin = casinoOrigin(params.apiUrl);
    const load = () =>
      Promise.all([
        import('../sports/controller.ts'),
        import('../sports/queries.ts'),
        import('../sports/books.ts'),
        loadStyles('sports'),
      ]);
    const [{ SportsController }, { SPORTS_PATH }, { keptBooks }] = await loadPart(load);
    const sports = await SportsController.open({
      root: content,
      params,
      wallet,
      books: keptBooks,
      ask: (body) => stakeGraphqlRequest(`${origin}${SPORTS_PATH}`, params.accessToken, body),
      openSocket: () => openLiveSocket(`${origin}/sports/home`),
      clock: systemClock,
      announceRunning,
    });
    if (isLeft) return sports.dispose();
    unloading.listen(() => sports.dispose());
    globalThis.vornBeforeClose = () => sports.stop();
    mountSidebar(content);
  } catch (error) {
    fail(content, messageOf(error));
  } finally {
    stopListening();
  }
}

/** The player's token may only be sent over https, except to a casino on this machine. */
function casinoOrigin(apiUrl: string): string {
  if (!URL.canParse(apiUrl)) throw new Error('Sports requires an active account.');
  const { protocol, hostname, origin, username, password } = new URL(apiUrl);
  const isOwnMachine = ['localhost', '127.0.0.1', '[::1]'].includes(hostname);
  if (username || password || !(protocol === 'https:' || (protocol === 'http:' && isOwnMachine))) {
    throw new Error('Sports needs an https address of the casino.');
  }
  return origin;
}
