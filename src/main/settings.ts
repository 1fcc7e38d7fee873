import { homedir } from 'node:os';
import { join } from 'node:path';
import { fieldsOf } from '../common/json.ts';
import { HOME_SCREENS, type HomeScreenName, type ScriptSettings } from '../common/window-settings.ts';
import { readSettingsFile, refuseUnknown } from './settings-file.ts';

/** Everything that the player or the maker may set, with what holds when nobody does. */
export interface Settings {
  /** The casino's main address: the hidden casino page starts there. */
  readonly casinoUrl: string;
  /** Host names of the casino's mirrors that the player trusts with his login. */
  readonly mirrors: readonly string[];
  /** Outside game providers that accept requests from their own origin alone. */
  readonly gameProviders: readonly { readonly addressPrefix: string; readonly origin: string }[];
  /** The browser program; empty: the first one found. */
  readonly browser: string;
  readonly browserFlags: readonly string[];
  readonly headless: boolean;
  /** The text that the casino's live socket expects in its greeting. */
  readonly lockdownToken: string;
  /** The casino's challenges. While they are off, no feed is asked and nothing of theirs is loaded. */
  readonly challenges: {
    readonly enabled: boolean;
    /** The public channel that announces them. */
    readonly channel: string;
    /** The https address below which the channel has its public page. */
    readonly channelPage: string;
    /** The https address of a live stream of the channel; empty: its page is read. */
    readonly streamUrl: string;
    /** The casino's chat room where a bet's number is posted. */
    readonly chatRoom: string;
    /** The most that one bet of an automatic run may be worth, in US dollars. */
    readonly maxBetUsd: number;
    /** The most that automatic runs may lose in a day, in US dollars. */
    readonly maxLossUsd: number;
  };
  readonly updates: {
    /** The manifest's https address; empty: no update is ever offered. */
    readonly manifestUrl: string;
    readonly installerUrl: string;
    readonly installerFile: string;
    readonly downloadFolder: string;
    /** Whom the installer's signature must name. */
    readonly publisher: string;
  };
  readonly scripts: ScriptSettings;
  readonly home: {
    /** What the player sees after the login: the casino's own games, or the slots of its providers. */
    readonly screen: HomeScreenName;
  };
}

const DEFAULTS: Settings = {
  casinoUrl: 'https://stake.com',
  mirrors: [],
  gameProviders: [],
  browser: '',
  browserFlags: [],
  headless: false,
  lockdownToken: '',
  challenges: {
    enabled: false,
    channel: 'Stakelivechallenges',
    channelPage: 'https://t.me/s/',
    streamUrl: '',
    chatRoom: '5d43c7fb-e444-4b0d-aa5e-1e78becd86eb',
    maxBetUsd: 1,
    maxLossUsd: 100,
  },
  updates: {
    manifestUrl: '',
    installerUrl: '',
    // By its ending the system knows what to do with it.
    installerFile: `vorn-vizirivar-setup.${process.platform === 'win32' ? 'exe' : 'pkg'}`,
    downloadFolder: 'vorn-vizirivar-updates',
    publisher: '',
  },
  scripts: { enabled: false, docsUrl: '', communityUrl: '' },
  home: { screen: 'games' },
};

const NO_PROVIDER = { addressPrefix: '', origin: '' };

/** All that the environment may say. */
const ENVIRONMENT = {
  VORN_SETTINGS: '',
  VORN_PROFILE: '',
  VORN_BROWSER: '',
  VORN_BROWSER_FLAGS: '',
  VORN_HEADLESS: '',
};

export interface Start {
  readonly settings: Settings;
  readonly profileFolder: string;
}

export function findProfile(env: NodeJS.ProcessEnv = process.env): string {
  return env.VORN_PROFILE || join(homedir(), '.vorn-vizirivar');
}

/** The settings file lies in the profile folder; the environment has the last word. */
export function readStart(env: NodeJS.ProcessEnv = process.env): Start {
  const own = Object.fromEntries(Object.entries(env).filter(([name]) => name.startsWith('VORN_')));
  refuseUnknown(own, ENVIRONMENT);
  const { VORN_HEADLESS = '' } = own;
  demand(['', '0', '1'].includes(VORN_HEADLESS), 'VORN_HEADLESS', '1 or 0', VORN_HEADLESS);

  const profileFolder = findProfile(env);
  const path = env.VORN_SETTINGS || join(profileFolder, 'settings.json');
  const file = readSettingsFile(path, { mustExist: Boolean(env.VORN_SETTINGS), defaults: DEFAULTS });
  const settings: Settings = {
    ...DEFAULTS,
    ...file,
    updates: { ...DEFAULTS.updates, ...file.updates },
    scripts: { ...DEFAULTS.scripts, ...file.scripts },
    challenges: { ...DEFAULTS.challenges, ...file.challenges },
    home: { ...DEFAULTS.home, ...file.home },
  };
  checkValues(settings);
  const { origin, host } = readAddress(settings.casinoUrl, 'casinoUrl');
  const channelPage = settings.challenges.channelPage || DEFAULTS.challenges.channelPage;
  return {
    profileFolder,
    settings: {
      ...settings,
      // Copied from the browser, it may lead deep into the site.
      casinoUrl: `${origin}/`,
      mirrors: settings.mirrors.length ? [...new Set(settings.mirrors.map(readMirror))] : [host],
      gameProviders: settings.gameProviders.map(readProvider),
      browser: env.VORN_BROWSER || settings.browser,
      browserFlags: readFlags(settings.browserFlags, env.VORN_BROWSER_FLAGS),
      headless: VORN_HEADLESS ? VORN_HEADLESS === '1' : settings.headless,
      // Without the "/" a channel's name would take the place of the last piece.
      challenges: { ...settings.challenges, channelPage: channelPage.replace(/\/?$/, '/') },
    },
  };
}

function demand(isRight: boolean, name: string, form: string, value: unknown): asserts isRight {
  if (!isRight) throw new Error(`The setting ${name} must be ${form}, not ${JSON.stringify(value)}.`);
}

/** What would otherwise fail much later, or only seem to hold. */
function checkValues({ home: { screen }, scripts, challenges, updates }: Settings): void {
  demand(HOME_SCREENS.includes(screen), 'home.screen', `one of ${HOME_SCREENS.join(', ')}`, screen);

  const { channel, channelPage, streamUrl, maxBetUsd, maxLossUsd } = challenges;
  const example = DEFAULTS.challenges.channel;
  demand(/^\w+$/.test(channel), 'channel', `the bare name of a channel, as "${example}"`, channel);
  demand(maxBetUsd >= 0, 'maxBetUsd', 'an amount in US dollars', maxBetUsd);
  demand(maxLossUsd >= 0, 'maxLossUsd', 'an amount in US dollars', maxLossUsd);

  const { manifestUrl, installerUrl, installerFile, publisher } = updates;
  demand(/\.\w+$/.test(installerFile), 'installerFile', 'a name with an ending', installerFile);
  const isSigned = manifestUrl === '' || publisher !== '';
  demand(isSigned, 'publisher', 'the name that the updates are signed with', publisher);

  const { docsUrl, communityUrl } = scripts;
  const addresses = { docsUrl, communityUrl, channelPage, streamUrl, manifestUrl, installerUrl };
  for (const [name, address] of Object.entries(addresses)) {
    if (address && !(URL.canParse(address) && new URL(address).protocol === 'https:')) {
      throw new Error(`"${name}" is loaded over https only, not from "${address}".`);
    }
  }
}

function readAddress(value: unknown, name: string): URL {
  const address = typeof value === 'string' && URL.canParse(value) ? new URL(value) : null;
  const isWeb = address !== null && /^https?:$/.test(address.protocol);
  demand(isWeb, name, 'an http or https address', value);
  return address;
}

/** The host of a mirror, which may be given as it stands in a browser's address line. */
function readMirror(value: unknown): string {
  const isHost = typeof value === 'string' && value !== '' && !value.includes('://');
  return readAddress(isHost ? `https://${value}` : value, 'mirrors').host;
}

/** As the browser names them: an origin has no "/" at its end, a host no capitals. */
function readProvider(value: unknown): Settings['gameProviders'][number] {
  const provider = fieldsOf(value);
  refuseUnknown(provider, NO_PROVIDER);
  return {
    addressPrefix: readAddress(provider.addressPrefix, 'addressPrefix of a game provider').href,
    origin: readAddress(provider.origin, 'origin of a game provider').origin,
  };
}

/** Those of the file, and those of the environment in one text. */
function readFlags(flags: readonly unknown[], more = ''): readonly string[] {
  // A flag's own value may hold blanks.
  const others = more.split(/\s+(?=--)/).map((flag) => flag.trim());
  return [...flags, ...others.filter(Boolean)].map((flag) => {
    demand(typeof flag === 'string', 'browserFlags', 'a list of texts', flag);
    // The browser would take it for an address, and say nothing.
    demand(flag.startsWith('-'), 'browserFlags', 'a list of flags as "--mute-audio"', flag);
    return flag;
  });
}
