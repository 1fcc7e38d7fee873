import { homedir } from 'node:os';
import { join } from 'node:path';
import { fieldsOf } from '../common/json.ts';
import { HOME_SCREENS, type HomeScreenName, type ScriptSettings } from '../common/window-settings.ts';
import { readSettingsFile, refuseUnknown } from './settings-file.ts';

/** All settings of the player and the maker. `DEFAULTS` has the values of those that are not set. */
export interface Settings {
  /** The casino's main address. The hidden casino page starts there. */
  readonly casinoUrl: string;
  /** The hosts of the casino's mirrors that the player trusts with the login. */
  readonly mirrors: readonly string[];
  /** Other game providers, which only accept requests from their own origin. */
  readonly gameProviders: readonly { readonly addressPrefix: string; readonly origin: string }[];
  /** The browser program. Empty: the first one found. */
  readonly browser: string;
  readonly browserFlags: readonly string[];
  readonly headless: boolean;
  /** The casino's live socket expects this text in its first message. */
  readonly lockdownToken: string;
  /** The casino's challenges. While they are off, the application loads nothing for them. */
  readonly challenges: {
    readonly enabled: boolean;
    /** The public channel that announces the challenges. */
    readonly channel: string;
    /** The https address of the channel's public page, without the channel's name. */
    readonly channelPage: string;
    /** The https address of a live stream of the channel. Empty: the public page is read instead. */
    readonly streamUrl: string;
    /** The casino's chat room where the public number of a bet is posted. */
    readonly chatRoom: string;
    /** The largest bet of an automatic run, in US dollars. */
    readonly maxBetUsd: number;
    /** The most that automatic runs may lose in a day, in US dollars. */
    readonly maxLossUsd: number;
  };
  readonly updates: {
    /** The https address of the update manifest. Empty: no update is ever offered. */
    readonly manifestUrl: string;
    readonly installerUrl: string;
    readonly installerFile: string;
    readonly downloadFolder: string;
    /** The installer must be signed with this name. */
    readonly publisher: string;
  };
  readonly scripts: ScriptSettings;
  readonly home: {
    /** The first screen after the login: the casino's own games, or the slots of other providers. */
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
    // The ending tells the system how to open the file.
    installerFile: `vorn-vizirivar-setup.${process.platform === 'win32' ? 'exe' : 'pkg'}`,
    downloadFolder: 'vorn-vizirivar-updates',
    publisher: '',
  },
  scripts: { enabled: false, docsUrl: '', communityUrl: '' },
  home: { screen: 'games' },
};

const NO_PROVIDER = { addressPrefix: '', origin: '' };

/** All environment variables that begin with `VORN_`. */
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

/** Reads the settings file in the profile folder. The environment overrides it. */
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
      // The player may have copied the address of a page deep in the site.
      casinoUrl: `${origin}/`,
      mirrors: settings.mirrors.length ? [...new Set(settings.mirrors.map(readMirror))] : [host],
      gameProviders: settings.gameProviders.map(readProvider),
      browser: env.VORN_BROWSER || settings.browser,
      browserFlags: readFlags(settings.browserFlags, env.VORN_BROWSER_FLAGS),
      headless: VORN_HEADLESS ? VORN_HEADLESS === '1' : settings.headless,
      // Without the "/" at the end, the channel's name would replace the last part of the address.
      challenges: { ...settings.challenges, channelPage: channelPage.replace(/\/?$/, '/') },
    },
  };
}

function demand(isRight: boolean, name: string, form: string, value: unknown): asserts isRight {
  if (!isRight) throw new Error(`The setting ${name} must be ${form}, not ${JSON.stringify(value)}.`);
}

/** Fails for wrong values that would cause an error much later, or would silently have no effect. */
function checkValues({ home: { screen }, scripts, challenges, updates }: Settings): void {
  demand(HOME_SCREENS.includes(screen), 'home.screen', `one of ${HOME_SCREENS.join(', ')}`, screen);

  const { channel, channelPage, streamUrl, maxBetUsd, maxLossUsd } = challenges;
  const example = DEFAULTS.challenges.channel;
  demand(/^\w+$/.test(channel), 'channel', `only the name of a channel, for example "${example}"`, channel);
  demand(maxBetUsd >= 0, 'maxBetUsd', 'an amount in US dollars', maxBetUsd);
  demand(maxLossUsd >= 0, 'maxLossUsd', 'an amount in US dollars', maxLossUsd);

  const { manifestUrl, installerUrl, installerFile, publisher } = updates;
  demand(/\.\w+$/.test(installerFile), 'installerFile', 'a file name with an extension', installerFile);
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

/** Returns the host of a mirror. The player may also give its whole address. */
function readMirror(value: unknown): string {
  const isHost = typeof value === 'string' && value !== '' && !value.includes('://');
  return readAddress(isHost ? `https://${value}` : value, 'mirrors').host;
}

/** Writes both values like the browser: an origin without "/" at its end, a host without capitals. */
function readProvider(value: unknown): Settings['gameProviders'][number] {
  const provider = fieldsOf(value);
  refuseUnknown(provider, NO_PROVIDER);
  return {
    addressPrefix: readAddress(provider.addressPrefix, 'addressPrefix of a game provider').href,
    origin: readAddress(provider.origin, 'origin of a game provider').origin,
  };
}

/** Returns the flags of the file, and those of the environment, which come as one text. */
function readFlags(flags: readonly unknown[], more = ''): readonly string[] {
  // The value of a flag may contain spaces.
  const others = more.split(/\s+(?=--)/).map((flag) => flag.trim());
  return [...flags, ...others.filter(Boolean)].map((flag) => {
    demand(typeof flag === 'string', 'browserFlags', 'a list of texts', flag);
    // The browser would open it as an address, without an error.
    demand(flag.startsWith('-'), 'browserFlags', 'a list of flags such as "--mute-audio"', flag);
    return flag;
  });
}
