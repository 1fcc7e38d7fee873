import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import { type DOMWindow, JSDOM, VirtualConsole } from 'jsdom';
import type { Fields } from '../../src/common/json.ts';
import { DELIVERY_EVENT, PAGE_BINDING } from '../../src/shell/chromium/page-messages.ts';
import type { WindowDouble } from '../../src/shell/double.ts';
import type { Scripts } from './bundle.ts';
import { pageLocks } from './locks.ts';
import { addMissing } from './missing.ts';
import { WorkerDouble } from './worker.ts';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** Shared by all pages of one browser. */
export interface Browser {
  readonly scripts: Scripts;
  readonly chance: () => number;
  readonly stored: Map<string, string>;
  readonly locks: Set<string>;
  readonly pages: Set<Page>;
  /** Called with each error that nothing has caught. */
  readonly fail: (error: unknown) => void;
}

export interface Page {
  readonly window: DOMWindow;
  readonly document: Document;
  /** Called with each message that the page sends. May return a function that gets the answer. */
  watch: (channel: string, payload: Fields) => ((reply: Fields) => void) | undefined;
  readonly isGone: boolean;
  /** Closes the page, and ends its timers, locks and calls. */
  end(): void;
}

type Act = (...given: readonly unknown[]) => void;

const nothing = () => {};
/** The shortest delay of a timer. With 0, a timer that starts itself again would stop the simulated clock. */
const SHORTEST_MS = 4;
const BINDING = new Script(PAGE_BINDING.script);
const TAKE_CHANCE = new Script('(chance) => { Math.random = chance; }');

/** Opens one of our real pages in a window of the simulated desktop. */
export function showPage(window: WindowDouble, browser: Browser): Page {
  const { scripts, chance, stored, locks, pages, fail } = browser;
  const name = basename(new URL(window.url).pathname, '.html');
  const html = readFileSync(`${root}pages/${name}.html`, 'utf8').replaceAll(/<(link|script) .*/g, '');
  const virtualConsole = new VirtualConsole().on('jsdomError', (error) => fail(error.cause ?? error));
  const dom = new JSDOM(html, { url: window.url, runScripts: 'outside-only', virtualConsole });
  const view = dom.window;
  const { document } = view;
  const realm = dom.getInternalVMContext();
  const timers = new Set<NodeJS.Timeout>();
  const ownLocks = pageLocks(locks);
  let isGone = false;
  let interrupt = (_: Error) => {};
  const ended = new Promise<never>((_, reject) => {
    interrupt = reject;
  });
  ended.catch(nothing);

  const page: Page = {
    window: view,
    document,
    watch: () => undefined,
    get isGone() {
      return isGone;
    },
    end() {
      if (isGone) return;
      view.dispatchEvent(new view.Event('pagehide'));
      isGone = true;
      pages.delete(page);
      for (const timer of timers) clearTimeout(timer);
      ownLocks.giveBack();
      interrupt(new Error('The page has gone.'));
    },
  };
  /** Runs each task separately. Promises are handled between tasks, as in a browser. */
  const later = (task: () => void) =>
    setImmediate(() => {
      if (isGone) return;
      try {
        task();
      } catch (error) {
        fail(error);
      }
    });
  const hear = (...deliveries: readonly object[]) => {
    view.dispatchEvent(new view.CustomEvent(DELIVERY_EVENT, { detail: JSON.stringify(deliveries) }));
  };
  const forget = (timer: NodeJS.Timeout) => {
    timers.delete(timer);
    clearTimeout(timer);
  };

  const own = {
    Date,
    Headers,
    TextEncoder,
    TextDecoder,
    structuredClone,
    Worker: WorkerDouble,
    setTimeout(act: Act, ms = 0, ...given: unknown[]) {
      const task = () => timers.delete(timer) && act(...given);
      const timer = setTimeout(() => later(task), Math.max(ms, SHORTEST_MS));
      timers.add(timer);
      return timer;
    },
    setInterval(act: Act, ms = 0, ...given: unknown[]) {
      const task = () => timers.has(timer) && act(...given);
      const timer = setInterval(() => later(task), Math.max(ms, SHORTEST_MS));
      timers.add(timer);
      return timer;
    },
    clearTimeout: forget,
    clearInterval: forget,
    requestAnimationFrame: () => 0,
    cancelAnimationFrame: nothing,
    requestIdleCallback: nothing,
    matchMedia: () => ({ matches: true, addEventListener: nothing }),
    ResizeObserver: class {
      observe = nothing;
      disconnect = nothing;
    },
    PerformanceNavigationTiming: Object,
    performance: { now: () => Date.now(), getEntriesByType: () => [{ type: 'reload' }] },
    reportError: fail,
    alert: fail,
    localStorage: {
      getItem: (key: string) => stored.get(key) ?? null,
      removeItem: (key: string) => void stored.delete(key),
      setItem(key: string, newValue: string) {
        if (stored.get(key) === newValue) return;
        stored.set(key, newValue);
        for (const { window: other } of pages) {
          if (other === view) continue;
          setTimeout(() => other.dispatchEvent(new other.StorageEvent('storage', { key, newValue })), 0);
        }
      },
    },
    crypto: {
      getRandomValues(bytes: Uint8Array) {
        for (const place of bytes.keys()) bytes[place] = chance() * 256;
        return bytes;
      },
      randomUUID: () => chance().toString(36).slice(2),
    },
    vornPost(text: string) {
      if (isGone) return;
      for (const { id, channel, payload } of JSON.parse(text)) {
        const tell = page.watch(channel, payload);
        if (id === undefined) window.notify(channel, payload);
        else {
          void window
            .request(channel, payload)
            .then(
              (value) => ({ id, value }),
              ({ message, code }) => ({ id, error: { message, code } }),
            )
            .then((reply) => {
              later(() => {
                tell?.(reply);
                hear(reply);
              });
            });
        }
      }
    },
  };
  for (const [key, value] of Object.entries(own)) {
    Object.defineProperty(view, key, { value, configurable: true, writable: true });
  }
  Object.defineProperty(view.navigator, 'locks', { value: ownLocks });
  addMissing(view);
  const styles = new view.MutationObserver((changes) => {
    const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
    for (const node of added) if (node.nodeName === 'LINK') node.dispatchEvent(new view.Event('load'));
  });
  styles.observe(document.head, { childList: true });

  window.send = (channel, ...payloads) => {
    later(() => hear(...payloads.map((payload) => ({ channel, payload }))));
  };
  window.answerRun = (source, ...args) => {
    const call = new Script(`(${source})`).runInContext(realm) as (...args: unknown[]) => unknown;
    return Promise.race([call(...args), ended]);
  };
  window.closed.listen(page.end);
  pages.add(page);
  TAKE_CHANCE.runInContext(realm)(chance);
  for (const script of [BINDING, scripts[name]!]) script.runInContext(realm);
  return page;
}
