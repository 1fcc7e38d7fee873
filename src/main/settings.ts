import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { type Fields, isRecord } from '../common/json.ts';
import { HOME_SCREENS, type HomeScreenName, type ScriptSettings } from '../common/window-settings.ts';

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
  },
  updates: {
    manifestUrl: '',
    installerUrl: '',
    installerFile: 'vorn-vizirivar-setup',
    downloadFolder: 'vorn-vizirivar-updates',
    publisher: '',
  },
  scripts: { enabled: false, docsUrl: '', communityUrl: '' },
  home: { screen: 'games' },
};

export interface Start {
  readonly settings: Settings;
  readonly profileFolder: string;
}

/** The settings file lies in the profile folder; the environment has the last word. */
export function readStart(env: NodeJS.ProcessEnv = process.env): Start {
  const profileFolder = env.VORN_PROFILE || join(homedir(), '.vorn-vizirivar');
  const file = readSettingsFile(
    env.VORN_SETTINGS || join(profileFolder, 'settings.json'),
    Boolean(env.VORN_SETTINGS),
  );
  const settings = {
    ...DEFAULTS,
    ...file,
    updates: { ...DEFAULTS.updates, ...file.updates },
    scripts: { ...DEFAULTS.scripts, ...file.scripts },
    challenges: { ...DEFAULTS.challenges, ...file.challenges },
    home: { ...DEFAULTS.home, ...file.home },
  };
  const { host } = readAddress(settings.casinoUrl, 'casinoUrl');
  for (const provider of settings.gameProviders) {
    readAddress(provider?.addressPrefix, 'addressPrefix of a game provider');
    readAddress(provider?.origin, 'origin of a game provider');
  }
  for (const flag of settings.browserFlags) {
    if (typeof flag !== 'string') {
      throw new Error(`The setting browserFlags must be a list of texts, not ${JSON.stringify(flag)}.`);
    }
  }
  const { screen } = settings.home;
  if (!HOME_SCREENS.includes(screen)) {
    throw new Error(`The setting home.screen must be one of ${HOME_SCREENS.join(', ')}, not "${screen}".`);
  }
  const { enabled, channelPage, streamUrl } = settings.challenges;
  for (const address of enabled ? [channelPage, streamUrl] : []) {
    if (address && !(URL.canParse(address) && new URL(address).protocol === 'https:')) {
      throw new Error(`Challenges are read over https only, not from "${address}"`);
    }
  }
  return {
    profileFolder,
    settings: {
      ...settings,
      mirrors: settings.mirrors.length ? settings.mirrors.map(readMirror) : [host],
      browser: env.VORN_BROWSER || settings.browser,
      browserFlags: [
        ...settings.browserFlags,
        // A flag's own value may hold blanks.
        ...(env.VORN_BROWSER_FLAGS?.trim()
          .split(/\s+(?=--)/)
          .filter(Boolean) ?? []),
      ],
      headless: env.VORN_HEADLESS === '1' || settings.headless,
    },
  };
}

function readAddress(value: unknown, name: string): URL {
  const address = typeof value === 'string' && URL.canParse(value) ? new URL(value) : null;
  if (address && /^https?:$/.test(address.protocol)) return address;
  throw new Error(`The setting ${name} must be an http or https address, not ${JSON.stringify(value)}.`);
}

/** The host of a mirror, which may be given as it stands in a browser's address line. */
function readMirror(value: unknown): string {
  const isHost = typeof value === 'string' && !value.includes('://');
  return readAddress(isHost ? `https://${value}` : value, 'mirrors').host;
}

function readSettingsFile(path: string, mustExist: boolean): Partial<Settings> {
  let text: string;
  try {
    const bytes = readFileSync(path);
    // Windows' editors begin a file with a byte order mark, which a decoder leaves out; its shell writes UTF-16.
    const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
    text = new TextDecoder(isUtf16 ? 'utf-16le' : 'utf-8').decode(bytes);
  } catch (error) {
    if (!mustExist && (error as NodeJS.ErrnoException).code === 'ENOENT') return {};
    throw error;
  }
  try {
    const settings: unknown = JSON.parse(text);
    checkKinds(settings, DEFAULTS, 'It');
    return settings as Partial<Settings>;
  } catch (error) {
    throw new Error(`The settings file ${path} cannot be used. ${(error as Error).message}`);
  }
}

/** A value of another kind than its default would fail much later, and nobody would know why. */
function checkKinds(value: unknown, standard: unknown, name: string): void {
  if (kindOf(value) !== kindOf(standard)) throw new Error(`${name} must be a ${kindOf(standard)}.`);
  if (!isRecord(value)) return;
  for (const [key, inner] of Object.entries(standard as Fields)) {
    if (value[key] !== undefined) checkKinds(value[key], inner, `"${key}"`);
  }
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? 'list' : isRecord(value) ? 'record' : typeof value;
}
