import { fileURLToPath } from 'node:url';
import { createContext, runInContext } from 'node:vm';
import { build } from 'esbuild';
import type { GameParams } from '../../src/common/session.ts';
import { DELIVERY_EVENT, PAGE_BINDING } from '../../src/shell/chromium/page-messages.ts';
import type { WindowDouble } from '../../src/shell/double.ts';
import { storageIn } from '../../src/window/storage-double.ts';
import { pageLocks } from './locks.ts';
import type { Player, Seat } from './window.ts';

/** The globals of a page that the bench uses. */
export interface Page {
  /** Undefined until a game is open. */
  readonly vornPlayer?: Player;
  readonly page: { openHome(params: GameParams): void };
}

export async function bundleWindow(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('./window.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'page',
    target: 'es2022',
  });
  return outputFiles[0]!.text;
}

/** Runs before the page's script. `DOMException` must extend the page's own `Error`. */
const PRELUDE = `
  globalThis.window = globalThis.top = globalThis;
  globalThis.DOMException = class extends Error {
    constructor(text, name) {
      super(text);
      this.name = name;
    }
  };
  Math.random = vornSeat.chance;
`;

/** Loads the bench's page into a window of the simulated desktop, with the browser features that it needs. */
export function showPage(window: WindowDouble, script: string, vornSeat: Seat): Page {
  const events = new EventTarget();
  const hear = (...deliveries: readonly object[]) =>
    events.dispatchEvent(new CustomEvent(DELIVERY_EVENT, { detail: JSON.stringify(deliveries) }));
  const { chance } = vornSeat;
  const realm = createContext({
    vornSeat,
    location: new URL(window.url),
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
    localStorage: storageIn(new Map()),
    navigator: { locks: pageLocks(new Set()) },
    crypto: {
      getRandomValues(bytes: Uint8Array) {
        for (const place of bytes.keys()) bytes[place] = chance() * 256;
        return bytes;
      },
      randomUUID: () => chance().toString(36).slice(2),
    },
    // The bench causes errors on purpose, so the console stays silent. The player still reads about them.
    console: { log() {}, warn() {}, error() {} },
    ...{ CustomEvent, Event, URL, Headers, AbortController, structuredClone, queueMicrotask },
    ...{ Date, setTimeout, clearTimeout, setInterval, clearInterval },
    reportError(error: unknown) {
      throw error;
    },
    vornPost(text: string) {
      for (const { id, channel, payload } of JSON.parse(text)) {
        if (id === undefined) window.notify(channel, payload);
        else {
          const fail = ({ message, code }: Error & { code?: unknown }) => ({ id, error: { message, code } });
          void window
            .request(channel, payload)
            .then((value) => ({ id, value }), fail)
            .then(hear);
        }
      }
    },
  });
  window.send = (channel, ...payloads) => {
    hear(...payloads.map((payload) => ({ channel, payload })));
  };
  for (const part of [PRELUDE, PAGE_BINDING.script, script]) runInContext(part, realm);
  return realm as unknown as Page;
}
