import { systemClock } from '../../common/clock.ts';
import { messageOf } from '../../common/errors.ts';
import { HOME_CARDS } from '../../common/games.ts';
import { CHECK_ADVICE, wantsPerson, wordsOf } from '../casino/check-page.ts';
import { openCasinoSite } from '../casino/open-site.ts';
import { byId, element, setDisabled } from '../dom.ts';
import { type CasinoSession, signIn } from './login.ts';
import { drawProfiles } from './profile-picker.ts';
import { type CasinoProfile, loginSecrets, Profiles } from './profiles.ts';
import { StoredLogin } from './stored-login.ts';

const NO_KEY = 'Please enter a valid API key';

/** The login form and the saved profiles. `enter` opens the home screen after a login. */
export class LoginView {
  readonly #container = document.querySelector<HTMLElement>('.container')!;
  readonly #form = byId<HTMLFormElement>('loginForm');
  readonly #picker = byId('profilePicker');
  readonly #server = byId<HTMLSelectElement>('server');
  readonly #apiKey = byId<HTMLInputElement>('apiKey');
  readonly #loginButton = byId<HTMLButtonElement>('loginButton');
  readonly #profilesButton = byId<HTMLButtonElement>('profilesButton');
  readonly #alert = byId('loginAlert');
  readonly #stored = new StoredLogin(localStorage, loginSecrets);
  readonly #profiles = new Profiles(localStorage, loginSecrets);
  readonly #enter: (session: CasinoSession) => void;
  readonly #savedCookies: (server: string) => string;
  #isSigningIn = false;
  /** Whether the casino's site is open in its own window. */
  #isSiteOpen = false;

  /** `savedCookies`: returns the casino's cookies that were saved at an earlier start. */
  constructor(
    mirrors: readonly string[],
    enter: (session: CasinoSession) => void,
    savedCookies: (server: string) => string = () => '',
  ) {
    this.#enter = enter;
    this.#savedCookies = savedCookies;
    this.#server.replaceChildren(...mirrors.map((host) => element('option', { value: host }, host)));
    if (mirrors.includes(this.#stored.server)) this.#server.value = this.#stored.server;
    // The background pictures can wait, so that the player can type at once.
    requestIdleCallback(drawScenery);

    this.#form.addEventListener('submit', (event) => {
      event.preventDefault();
      void this.#signIn();
    });
    this.#server.addEventListener('change', () => void this.#followServer());
    vornMessages.listen('casino-view:state', ({ phase }) => {
      this.#isSiteOpen = phase !== 'closed';
    });
    byId('browserButton').addEventListener('click', () => void this.#openCasino());
    this.#alert.querySelector('button')!.addEventListener('click', () => void this.#openCasino());
    this.#profilesButton.addEventListener('click', () => {
      this.#say('');
      this.show();
    });
  }

  /** Moves tokens of older versions to the protected storage and fills the form with the last login. */
  async restore(): Promise<void> {
    await this.#profiles.protectOldTokens();
    const apiKey = await this.#stored.readApiKey();
    // The player may have typed a key already.
    this.#apiKey.value ||= apiKey;
  }

  /** Shows the saved profiles, or the form if there are none. */
  show(): void {
    this.#container.hidden = false;
    this.#container.classList.remove('loading');
    const profiles = this.#profiles.list();
    drawProfiles(byId('profilePickerGrid'), profiles, {
      signIn: (profile) => void this.#signInAs(profile),
      edit: (profile) => void this.#fill(profile).then(() => this.#showForm()),
      remove: (profile) => void this.#remove(profile),
      add: () => this.askForKey(),
    });
    if (profiles.length === 0) this.#showForm();
    else {
      this.#form.hidden = true;
      this.#picker.hidden = false;
      // The pressed button has gone. The focus goes to no other button, because Enter may still be held down.
      byId('profilePickerTitle').focus({ preventScroll: true });
    }
  }

  askForKey(): void {
    this.#say('');
    this.#apiKey.value = '';
    this.#showForm();
  }

  #showForm(): void {
    this.#picker.hidden = true;
    this.#form.hidden = false;
    this.#profilesButton.hidden = this.#profiles.list().length === 0;
    this.#apiKey.focus();
  }

  /** If the form would show the key of this profile at the next start, forgets it there too. */
  async #remove(profile: CasinoProfile): Promise<void> {
    const apiKey = await this.#profiles.tokenOf(profile);
    await this.#profiles.remove(profile);
    if (apiKey) await this.#stored.forget(apiKey);
    this.#apiKey.value = '';
    this.show();
  }

  async #fill(profile: CasinoProfile): Promise<void> {
    this.#say('');
    this.#apiKey.value = (await this.#profiles.tokenOf(profile)) ?? '';
    if ([...this.#server.options].some(({ value }) => value === profile.server))
      this.#server.value = profile.server;
  }

  async #signInAs(profile: CasinoProfile): Promise<void> {
    await this.#fill(profile);
    // This is the second click of a double click.
    if (this.#isSigningIn) return;
    this.#picker.hidden = true;
    this.#container.classList.add('loading');
    this.#container.querySelector('.signing-in')!.textContent = `Signing in as ${profile.name}...`;
    const hasEntered = await this.#signIn();
    if (hasEntered) return;
    this.show();
    if (this.#apiKey.value) return;
    this.#showForm();
    this.#say(`${NO_KEY}. The API key of ${profile.name} is not saved on this computer.`);
  }

  /** Returns whether the player is signed in. Does nothing while another login is running. */
  async #signIn(): Promise<boolean> {
    if (this.#isSigningIn) return false;
    const server = this.#server.value;
    // A pasted key often ends with a space. Requests would still work, but the live socket would not.
    const apiKey = this.#apiKey.value.trim();
    if (!apiKey) return this.#say(NO_KEY);

    this.#setSigningIn(true);
    this.#say('');
    try {
      await this.#remember(() => this.#stored.save({ server, apiKey }));
      const session = await signIn(server, apiKey, systemClock, this.#savedCookies(server));
      await this.#remember(async () => {
        this.#stored.shareWithGames(session);
        const { userName: name, userId } = session;
        await this.#profiles.save({ name, ...(userId && { userId }), server, apiKey });
      });
      this.#enter(session);
      this.#container.hidden = true;
      return true;
    } catch (error) {
      return this.#explain(error);
    } finally {
      this.#setSigningIn(false);
    }
  }

  /** The login goes on even if it can't be saved. */
  async #remember(store: () => Promise<void>): Promise<void> {
    await store().catch((error: Error) => console.warn('The login could not be saved:', error.message));
  }

  #setSigningIn(isSigningIn: boolean): void {
    this.#isSigningIn = isSigningIn;
    setDisabled(this.#loginButton, isSigningIn);
    // A profile chosen now would be ignored, and the player would enter the account of the running login.
    this.#profilesButton.disabled = isSigningIn;
    this.#form.classList.toggle('busy', isSigningIn);
  }

  #explain(error: unknown): false {
    console.error('The login failed:', error);
    const needsPerson = wantsPerson(error);
    const advice = needsPerson ? `${CHECK_ADVICE} ` : '';
    // The error names the mirror that can't be loaded. `wordsOf` says plainly what that means.
    const told = [...new Set([messageOf(error), wordsOf(error)])].join('. ');
    return this.#say(`${advice}The login failed: ${told}`, needsPerson);
  }

  #say(text: string, offersCasino = false): false {
    this.#alert.hidden = text === '';
    this.#alert.querySelector('p')!.textContent = text;
    this.#alert.querySelector('button')!.hidden = !offersCasino;
    return false;
  }

  async #openCasino(): Promise<void> {
    // The panel beside the form tells the player whether the site has loaded.
    await openCasinoSite(this.#server.value).catch(() => {});
  }

  /** If the casino's window is open, shows the chosen mirror there: the login needs that mirror's cookies. */
  async #followServer(): Promise<void> {
    if (!this.#isSiteOpen) return;
    this.#loginButton.disabled = true;
    await this.#openCasino();
    this.#loginButton.disabled = this.#isSigningIn;
  }
}

function drawScenery(): void {
  const pictures = HOME_CARDS.map(({ id }) =>
    element('img', { src: `/images/originals-svg/${id}.svg`, alt: '' }),
  );
  document.querySelector('.scenery')!.replaceChildren(...pictures);
}
