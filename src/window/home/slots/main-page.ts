import { systemClock, wait } from '../../../common/clock.ts';
import { asSentence, messageOf } from '../../../common/errors.ts';
import { CHECK_ADVICE, wantsPerson } from '../../casino/check-page.ts';
import { HttpService } from '../../casino/http-service.ts';
import { createSiteButton } from '../../casino/open-site.ts';
import { actionButton, element } from '../../dom.ts';
import type { HomeScreen } from '../home-screen.ts';
import { type CasinoSession, NAMELESS } from '../login.ts';
import { createNameplate } from '../user-info.ts';
import { obtenerJuegos, type SlotGame } from './kurator-group.ts';
import { PROVIDERS, type Provider } from './providers.ts';

declare global {
  /** Creates adapters that play the slots of a provider. The application itself has none. */
  var ProviderFactory:
    | {
        createProvider(
          provider: string,
          accessToken: string,
          cookieHeader: string,
          userAgent: string,
          apiUrl: string,
          httpService: HttpService,
        ): object | null | undefined;
      }
    | undefined;
}

/** The slots wait, so that the login can finish first. */
const FIRST_LOAD_MS = 500;
const THUMBNAIL = '?w=300&h=400&fit=crop&auto=format&fm=webp&q=70';
const NO_PICTURE = '/images/logo.svg';
const LOADING = 'The slots are loading.';

export function openSlots(session: CasinoSession, switchAccount: () => void): HomeScreen {
  const page = new MainPage(switchAccount);
  return { element: page.initialize(session), close: () => page.close() };
}

/** The home screen with the casino's slots, which the player can filter by provider. */
export class MainPage {
  readonly #switchAccount: () => void;
  readonly #ended = new AbortController();
  #session: CasinoSession | null = null;
  #httpService: HttpService | null = null;
  /** The keys consist of the provider and the slot's `slug`. */
  readonly #allGames = new Map<string, { readonly game: SlotGame; readonly card: HTMLElement }>();
  #loads = 0;
  /** Loads that go on when the player has passed the casino's check. */
  readonly #heldUp: (() => void)[] = [];

  readonly #providerFilter = element(
    'select',
    { id: 'providerFilter', class: 'select provider-filter', 'aria-label': 'Provider' },
    element('option', { value: '' }, 'All providers'),
    ...PROVIDERS.map(({ slug, name }) => element('option', { value: slug }, name)),
  );
  readonly #searchInput = element('input', {
    id: 'searchInput',
    class: 'input search-input',
    type: 'search',
    placeholder: 'Search slots',
    'aria-label': 'Search slots',
    autocomplete: 'off',
  });
  readonly #loadingIndicator = element('span', { class: 'loading-indicator', role: 'status', hidden: true });
  readonly #check = element(
    'div',
    { class: 'notice', role: 'alert', hidden: true },
    element('p', {}, CHECK_ADVICE),
  );
  readonly #notice = element('p', { class: 'notice', role: 'alert', hidden: true });
  readonly #filterInfo = element('p', { class: 'filter-info', hidden: true });
  readonly #message = element('p', { class: 'no-games-message' }, LOADING);
  readonly #grid = element('div', { class: 'slots-grid' });

  constructor(switchAccount: () => void) {
    this.#switchAccount = switchAccount;
  }

  /** Returns the screen at once. The slots follow, one provider after another. */
  initialize(session: CasinoSession): HTMLElement {
    const { accessToken, cookieHeader, userAgent, apiUrl, userName } = session;
    this.#session = session;
    this.#httpService = new HttpService(accessToken, cookieHeader, userAgent, apiUrl);
    this.#check.append(createSiteButton(apiUrl));
    this.#setupEventListeners();
    void wait(FIRST_LOAD_MS, systemClock).then(() => this.#loadAll(PROVIDERS));
    return this.#createUI(userName || NAMELESS);
  }

  close(): void {
    this.#ended.abort();
    this.#grid.closest('#mainPage')?.remove();
  }

  #createUI(userName: string): HTMLElement {
    const soon = { type: 'button', disabled: true, title: 'Coming soon!' };
    const chat = element('button', { class: 'button chat-button', ...soon }, 'Chat');
    const account = actionButton(this.#switchAccount, { class: 'button' }, 'Switch account');
    return element(
      'div',
      { id: 'mainPage', class: 'main-page' },
      element('link', { rel: 'stylesheet', href: '/slots.css' }),
      element(
        'header',
        { class: 'main-header' },
        createNameplate(userName),
        element('div', { class: 'action-buttons' }, chat, account),
      ),
      element(
        'div',
        { class: 'filter-panel' },
        this.#providerFilter,
        this.#searchInput,
        this.#loadingIndicator,
      ),
      element(
        'main',
        { class: 'main-content' },
        element(
          'div',
          { id: 'gamesContainer', class: 'games-container' },
          this.#notice,
          this.#check,
          this.#filterInfo,
          this.#message,
          this.#grid,
        ),
      ),
    );
  }

  #setupEventListeners(): void {
    this.#providerFilter.addEventListener('change', () => {
      this.#say('');
      const chosen = PROVIDERS.find(({ slug }) => slug === this.#providerFilter.value);
      this.filterGames();
      if (chosen) void this.loadGamesForProvider(chosen);
    });
    this.#searchInput.addEventListener('input', () => {
      this.#say('');
      this.filterGames();
    });
    // The player may have passed the check on the casino's site.
    const leave = vornMessages.listen('casino-view:state', ({ phase }) => {
      if (phase !== 'loading') for (const load of this.#heldUp.splice(0)) load();
    });
    this.#ended.signal.addEventListener('abort', leave);
  }

  /** Leaves out a provider that fails. The player can select it later, and then sees the reason. */
  async #loadAll(providers: readonly Provider[]): Promise<void> {
    this.#sayWhileEmpty(LOADING);
    await this.#whileLoading('Loading games from all providers...', async () => {
      for (const [place, provider] of providers.entries()) {
        if (this.#ended.signal.aborted) return;
        try {
          await this.#load(provider);
        } catch (error) {
          // The other providers would fail too.
          if (wantsPerson(error)) return this.#waitForPerson(() => this.#loadAll(providers.slice(place)));
          console.warn(`${provider.name}:`, messageOf(error));
          this.#sayWhileEmpty(
            `${provider.name}: ${asSentence(messageOf(error))} The other slots are loading.`,
          );
        }
      }
      this.#sayWhileEmpty('No slots could be loaded. Choose a provider to try again.');
    });
  }

  async loadGamesForProvider(provider: Provider): Promise<void> {
    await this.#whileLoading('Loading games...', async () => {
      try {
        if ((await this.#load(provider)) > 0) return;
        this.#say('Could not load games. Please try another provider.');
      } catch (error) {
        if (wantsPerson(error)) this.#waitForPerson(() => this.loadGamesForProvider(provider));
        else this.#say(`Could not load the games of ${provider.name}: ${messageOf(error)}`);
      }
    });
  }

  /** Returns the number of slots. */
  async #load({ slug, totalSlots }: Provider): Promise<number> {
    if (!this.#httpService) return 0;
    const games = await obtenerJuegos(this.#httpService, slug, totalSlots);
    this.#check.hidden = true;
    for (const game of games) {
      const key = `${game.provider}/${game.slug}`;
      if (!this.#allGames.has(key)) this.#allGames.set(key, { game, card: this.#createCard(game) });
    }
    if (games.length > 0) this.filterGames();
    return games.length;
  }

  async #whileLoading(text: string, load: () => Promise<void>): Promise<void> {
    this.#loads += 1;
    this.#loadingIndicator.textContent = text;
    this.#loadingIndicator.hidden = false;
    await load();
    this.#loads -= 1;
    this.#loadingIndicator.hidden = this.#loads === 0;
  }

  filterGames(): void {
    const provider = this.#providerFilter.value;
    const term = this.#searchInput.value.trim().toLowerCase();
    const kept = [...this.#allGames.values()].filter(
      ({ game }) => (!provider || game.provider === provider) && game.name.toLowerCase().includes(term),
    );
    this.#renderGames(kept.map(({ card }) => card));
  }

  #renderGames(cards: readonly HTMLElement[]): void {
    const container = this.#grid.parentElement;
    const place = container?.scrollTop ?? 0;
    this.#message.textContent = 'No slots found.';
    this.#message.hidden = cards.length > 0;
    this.#filterInfo.hidden = cards.length === this.#allGames.size || cards.length === 0;
    this.#filterInfo.textContent = `Showing ${cards.length} of ${this.#allGames.size} slots`;
    const focused = cards.find((card) => card === document.activeElement);
    this.#grid.replaceChildren(...cards);
    focused?.focus({ preventScroll: true });
    if (container) container.scrollTop = place;
  }

  #createCard(game: SlotGame): HTMLElement {
    const picture = element('img', {
      src: game.thumbnailUrl ? game.thumbnailUrl + THUMBNAIL : NO_PICTURE,
      alt: '',
      loading: 'lazy',
      decoding: 'async',
      referrerpolicy: 'no-referrer',
    });
    picture.addEventListener('error', () => picture.setAttribute('src', NO_PICTURE), { once: true });
    const open = () => {
      try {
        this.openGame(game);
      } catch (error) {
        this.#say(`Error: ${messageOf(error)}`);
      }
    };
    return actionButton(
      open,
      {
        class: 'slot-card game-card',
        'data-slug': game.slug,
        // Screen readers find no text in cards that the browser has not laid out yet.
        'aria-label': game.name,
        'data-provider': game.provider,
      },
      element('span', { class: 'game-image' }, picture),
      element('span', { class: 'game-name' }, game.name),
    );
  }

  openGame({ provider, name, slug, thumbnailUrl }: SlotGame): void {
    if (!this.#session || !this.#httpService) return;
    const { accessToken, cookieHeader, userAgent, apiUrl, userName } = this.#session;
    const adapter = globalThis.ProviderFactory?.createProvider(
      provider,
      accessToken,
      cookieHeader,
      userAgent,
      apiUrl,
      this.#httpService,
    );
    const providerName = PROVIDERS.find((one) => one.slug === provider)?.name ?? provider;
    if (!adapter)
      return this.#say(`${name} cannot be played here: slots of ${providerName} are not supported.`);
    vornMessages.notify('open-game-window', {
      provider,
      userName,
      accessToken,
      cookieHeader,
      userAgent,
      apiUrl,
      gameNames: name,
      gameSlugs: slug,
      gameThumbnails: thumbnailUrl,
      selectedCurrency: 'usdt',
      selectedFiat: 'usd',
    });
  }

  #waitForPerson(load: () => void): void {
    this.#heldUp.push(load);
    this.#check.hidden = false;
    this.#sayWhileEmpty('The slots load after you have passed the check.');
  }

  #sayWhileEmpty(text: string): void {
    if (this.#allGames.size === 0) this.#message.textContent = text;
  }

  #say(text: string): void {
    this.#notice.textContent = text;
    this.#notice.hidden = text === '';
  }
}
