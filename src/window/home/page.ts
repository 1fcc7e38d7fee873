import { publishCasinoClients } from '../casino/publish.ts';
import { windowSettings } from '../casino/window-settings.ts';
import { loadPart } from '../load-part.ts';
import { publishPageBridge } from '../page-bridge.ts';
import { publishSeedState } from '../seeds/publish.ts';
import { publishLiveStats } from '../statistics/publish.ts';
import { followCasinoView } from './casino-panel.ts';
import { type HomeScreen, openHomeScreen } from './home-screen.ts';
import type { CasinoSession } from './login.ts';
import { LoginView } from './login-view.ts';
import { checkForUpdate } from './update-overlay.ts';

declare global {
  /** Closes the home screen and shows the login again. */
  var __VORN_SWITCH_ACCOUNT__: (() => void) | undefined;
}

publishPageBridge();
publishCasinoClients();
publishSeedState();
publishLiveStats();

void checkForUpdate();
followCasinoView();

let home: HomeScreen | null = null;

windowSettings()
  .then(async ({ mirrors, homeScreen }) => {
    const slots = homeScreen === 'slots' ? await loadPart(() => import('./slots/start-up.ts')) : null;
    const open = slots?.openSlots ?? openHomeScreen;
    const kept = slots?.keepCasinoSession(mirrors);
    const enter = (session: CasinoSession) => {
      home?.close();
      home = open(session, switchAccount, renewKey);
      document.body.append(home.element);
      kept?.keep(session);
    };
    const login = new LoginView(mirrors, enter, kept?.cookiesAt);
    const switchAccount = () => {
      home?.close();
      home = null;
      kept?.letGo();
      login.show();
    };
    const renewKey = () => {
      switchAccount();
      login.askForKey();
    };
    globalThis.__VORN_SWITCH_ACCOUNT__ = switchAccount;
    // `restore` first updates the profiles of older versions, so that `show` lists them too.
    const restored = login.restore();
    login.show();
    return restored;
  })
  .catch((error: Error) => alert(`The window could not start: ${error.message}`));
