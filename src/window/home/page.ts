import { publishCasinoClients } from '../casino/publish.ts';
import { windowSettings } from '../casino/window-settings.ts';
import { publishPageBridge } from '../page-bridge.ts';
import { publishSeedState } from '../seeds/publish.ts';
import { publishLiveStats } from '../statistics/publish.ts';
import { followCasinoView } from './casino-panel.ts';
import { type HomeScreen, openHomeScreen } from './home-screen.ts';
import { LoginView } from './login-view.ts';
import { checkForUpdate } from './update-overlay.ts';

declare global {
  /** Brings the login back, in place of the home screen. */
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
  .then(({ mirrors }) => {
    const login = new LoginView(mirrors, (session) => {
      home?.close();
      home = openHomeScreen(session, switchAccount);
      document.body.append(home.element);
    });
    const switchAccount = () => {
      home?.close();
      home = null;
      login.show();
    };
    globalThis.__VORN_SWITCH_ACCOUNT__ = switchAccount;
    login.show();
    return login.restore();
  })
  .catch((error: Error) => alert(`The window could not start: ${error.message}`));
