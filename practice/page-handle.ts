import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Json } from '../src/common/json.ts';
import type { Session } from '../src/shell/chromium/connection.ts';
import type { ChromiumWindow } from '../src/shell/chromium/window.ts';
import { PATIENCE_MS } from './until.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface PageHandle {
  readonly window: ChromiumWindow;
  /** Uncaught errors, `console.error` lines and files that the page could not load. */
  readonly problems: string[];
  /** The texts of all alerts and questions. `answerDialogs` is the answer that they get. */
  readonly dialogs: string[];
  answerDialogs: boolean;
  /** Runs a function in the page. It can only use its arguments, nothing else from the test. */
  run<A extends Json[], T>(fn: (...args: A) => T, ...args: A): Promise<Awaited<T>>;
  /** Repeats a function in the page until it returns something truthy, and returns that. */
  waitFor<A extends Json[], T>(fn: (...args: A) => T, ...args: A): Promise<NonNullable<Awaited<T>>>;
  /** `times` 2: a double click. */
  click(selector: string, times?: number): Promise<void>;
  /** Drags an element to the right by this many pixels. Negative: to the left. */
  drag(selector: string, right: number): Promise<void>;
  type(selector: string, text: string): Promise<void>;
  /** `key`: the name of a key, for example Enter or ArrowDown. `times` above 1: the key is held down. */
  press(key: string, times?: number): Promise<void>;
  /** Waits for an element and returns its text. */
  text(selector: string): Promise<string>;
  resize(size: Size): Promise<void>;
  /** Writes a PNG file, or a WebP file if the path ends with ".webp". */
  screenshot(path: string, size?: Size): Promise<void>;
}

const KEY_CODES: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ' ': 32,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  ',': 188,
  '-': 189,
  '.': 190,
};

type Looked = { readonly found: unknown } | { readonly trouble: string };

/** Some TypeScript loaders wrap named functions in a helper with this name. The page does not have it. */
const forPage = (fn: unknown) => `(...args) => { const __name = (fn) => fn; return (${fn})(...args); }`;

/** Returns the source of a function that repeats `fn` in the page for half a second. */
const lookOften = (fn: unknown) => `async (...args) => {
  const look = ${forPage(fn)};
  let trouble = '';
  for (let tries = 25; tries > 0; tries--) {
    try {
      const found = await look(...args);
      if (found) return { found };
    } catch (error) {
      trouble = String(error);
    }
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return { trouble };
}`;

/** Returns a handle for a window. Call it right after opening the window: it misses earlier problems. */
export function drive(window: ChromiumWindow): PageHandle {
  const problems: string[] = [];
  const dialogs: string[] = [];
  const session = async () => (await window.page.attached).session;

  const run: PageHandle['run'] = (fn, ...args) => window.run(forPage(fn), ...args);

  const waitFor: PageHandle['waitFor'] = async (fn, ...args) => {
    const end = Date.now() + PATIENCE_MS;
    let trouble: unknown = '';
    while (Date.now() < end) {
      // The page repeats the check by itself. Asking it 50 times a second would keep three processes busy.
      const looked = await window.run<Looked>(lookOften(fn), ...args).catch((error: unknown) => {
        return { trouble: String(error) };
      });
      if ('found' in looked) return looked.found as never;
      trouble = looked.trouble || trouble;
      if (looked.trouble) await pause(20);
    }
    throw new Error(`Waited in vain for ${fn} ${JSON.stringify(args)} ${trouble} ${problems.join('\n')}`);
  };

  const drag = async (selector: string, right: number, times = 1) => {
    const place = await waitFor(findTarget, selector);
    const { send } = bound(await session());
    await send('Input.dispatchMouseEvent', { ...place, type: 'mouseMoved' });
    for (let clickCount = 1; clickCount <= times; clickCount++) {
      const event = { ...place, button: 'left', clickCount } as const;
      const end = { ...event, x: place.x + right };
      await send('Input.dispatchMouseEvent', { ...event, type: 'mousePressed' });
      if (right !== 0) await send('Input.dispatchMouseEvent', { ...end, type: 'mouseMoved' });
      await send('Input.dispatchMouseEvent', { ...end, type: 'mouseReleased' });
    }
  };
  const click = (selector: string, times?: number) => drag(selector, 0, times);

  const press = async (key: string, times = 1) => {
    const { send } = bound(await session());
    const event = {
      key,
      code: key === ' ' ? 'Space' : key,
      windowsVirtualKeyCode: KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0),
      text: key === 'Enter' ? '\r' : key.length === 1 ? key : undefined,
    };
    const down = { ...event, type: event.text ? 'keyDown' : 'rawKeyDown' } as const;
    for (let i = 0; i < times; i++) await send('Input.dispatchKeyEvent', { ...down, autoRepeat: i > 0 });
    await send('Input.dispatchKeyEvent', { ...event, text: undefined, type: 'keyUp' });
  };

  const resize = async ({ width, height }: Size) => {
    await (await session()).send('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    });
  };

  const handle: PageHandle = {
    window,
    problems,
    dialogs,
    answerDialogs: true,
    run,
    waitFor,
    click,
    drag,
    press,
    resize,
    text: async (selector) => {
      const found = await waitFor((s) => {
        const element = document.querySelector(s);
        return element && { text: element.textContent?.trim() ?? '' };
      }, selector);
      return found.text;
    },
    async type(selector, text) {
      await click(selector);
      await run((s) => document.querySelector<HTMLInputElement>(s)?.select(), selector);
      if (text) await (await session()).send('Input.insertText', { text });
      else await press('Delete');
    },
    async screenshot(path, size) {
      if (size) await resize(size);
      const format = path.endsWith('.webp') ? 'webp' : 'png';
      const { data } = await (await session()).send('Page.captureScreenshot', { format, quality: 80 });
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, Buffer.from(data, 'base64'));
    },
  };

  const answerOwn = window.page.answerDialog;
  window.page.answerDialog = (dialog) => {
    if (dialog.type === 'close' || dialog.type === 'leave') return answerOwn(dialog);
    dialogs.push(dialog.message);
    return handle.answerDialogs;
  };
  watch(window, handle).catch(() => {});
  return handle;
}

async function watch(window: ChromiumWindow, handle: PageHandle): Promise<void> {
  const { session } = await window.page.attached;
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) => {
    handle.problems.push(exception?.description ?? text);
  });
  session.on('Runtime.consoleAPICalled', ({ type, args }) => {
    if (type !== 'error') return;
    handle.problems.push(args.map(({ value, description }) => description ?? String(value)).join(' '));
  });
  session.on('Log.entryAdded', ({ entry: { level, text, url = '' } }) => {
    if (level === 'error' && !url.endsWith('/favicon.ico')) handle.problems.push(`${text} ${url}`);
  });
  await session.send('Log.enable');
}

function bound(session: Session) {
  return { send: session.send.bind(session) };
}

/** Runs in the page. Returns the place to click. Null: the element is missing, disabled or covered. */
export function findTarget(selector: string): { x: number; y: number } | null {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element || element.matches(':disabled, [aria-disabled="true"]')) return null;
  element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
  const { left, top, width, height } = element.getBoundingClientRect();
  const place = { x: left + width / 2, y: top + height / 2 };
  const hit = document.elementFromPoint(place.x, place.y);
  const label = element instanceof HTMLInputElement ? element.labels?.[0] : null;
  return hit && (element.contains(hit) || label?.contains(hit)) ? place : null;
}
