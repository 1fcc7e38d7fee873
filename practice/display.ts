/*
 * A virtual display with a window manager and a mouse. `scripts/prepare.mjs` installs its programs.
 *
 *   const display = await openDisplay();            // this process now opens its windows there
 *   const dice = await display.find('Dice');        // the window with this title
 *   await display.click(dice, { x: 100, y: 50 });   // a place in its page
 *   await display.press(dice, 'close');             // a button of its title bar
 */
import { type ChildProcess, execFile, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { until } from './until.ts';

export interface DisplayWindow {
  readonly id: string;
  /** The position and size of the page, without the window's frame. */
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** The height of the title bar. */
  readonly titleBar: number;
}

export interface Display {
  /** Returns the titles of all windows, oldest first. */
  titles(): Promise<readonly string[]>;
  /** Waits for the window whose title ends with this text. During a run, a result stands before it. */
  find(title: string): Promise<DisplayWindow>;
  click(window: DisplayWindow, place: { readonly x: number; readonly y: number }): Promise<void>;
  press(window: DisplayWindow, button: keyof typeof BUTTONS): Promise<void>;
  close(): void;
}

/** The distance from the right edge of the page to the middle of each button, as Openbox draws them. */
const BUTTONS = { minimise: 42, maximise: 26, close: 11 };

/** The programs that a display needs and this computer does not have. */
export const missingPrograms = ['Xvfb', 'openbox', 'xdotool', 'xprop', 'xwininfo'].filter(
  (program) => spawnSync('which', [program]).status !== 0,
);

const ask = async (program: string, ...args: readonly string[]) =>
  (await promisify(execFile)(program, args)).stdout.trim();

export async function openDisplay(): Promise<Display> {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1920x1080x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  // Xvfb chooses a free display number and writes it here.
  const [number] = await once(server.stdio[3] as Readable, 'data');
  process.env.DISPLAY = `:${String(number).trim()}`;
  let manager: ChildProcess | null = null;
  const isManaged = async () => {
    // Openbox ends by itself when the display closes. But on a busy computer it may also end as it starts.
    if (!manager || manager.exitCode !== null || manager.signalCode !== null) {
      manager = spawn('openbox', { stdio: 'ignore' });
    }
    return (await ask('xprop', '-root', '_NET_SUPPORTING_WM_CHECK')).includes('#');
  };
  await until(isManaged, 'The display has no window manager.');

  const ids = async () => (await ask('xprop', '-root', '_NET_CLIENT_LIST')).match(/0x\w+/g) ?? [];
  const titleOf = (id: string) => ask('xdotool', 'getwindowname', id).catch(() => '');
  const click = (x: number, y: number) =>
    ask('xdotool', ...['mousemove', x, y, 'click', 1].map(String)).then(() => {});
  return {
    titles: async () => Promise.all((await ids()).map(titleOf)),
    async find(title) {
      const look = async () => {
        for (const id of await ids()) if ((await titleOf(id)).endsWith(title)) return id;
        return null;
      };
      const id = await until(look, `There is no window "${title}".`);
      const [left, top, width, height] = (await ask('xwininfo', '-id', id))
        .match(/(?<=(?:Absolute.*|Width|Height): +)-?\d+/g)!
        .map(Number);
      const frame = (await ask('xprop', '-id', id, '_NET_FRAME_EXTENTS')).match(/\d+/g)!.map(Number);
      return { id, left: left!, top: top!, width: width!, height: height!, titleBar: frame[2]! };
    },
    click: ({ left, top }, { x, y }) => click(left + x, top + y),
    press: ({ left, top, width, titleBar }, button) =>
      click(left + width - BUTTONS[button], top - titleBar / 2),
    close: () => server.kill(),
  };
}
