/*
 * Opens our own pages in a real browser without a display, for tests and for pictures.
 *
 *   import { after, test } from 'node:test';
 *   import { closeBrowser, openPage } from './harness.ts';
 *   after(closeBrowser);
 *
 * A page without the application, made of some markup and a script of the project:
 *
 *   const page = await openPage({
 *     html: '<main></main>',                        // the content of the body
 *     script: `import { draw } from './src/window/panels/card.ts'; draw(document.querySelector('main'));`,
 *     styles: ['game.css'],                         // files in pages/. theme.css is always loaded
 *     answer: (channel, payload) => ({ ok: true }), // answers vornMessages.request
 *   });
 *   await page.click('#start');                     // a real mouse click, after the button is ready
 *   await page.type('#amount', '0.5');              // replaces the text of the field
 *   await page.waitFor(() => document.querySelector('td')?.textContent === '0.5');
 *   await page.run((id) => document.getElementById(id)!.textContent, 'result');
 *   await page.screenshot('screenshots/card.png', { width: 400, height: 700 });
 *   page.push('stake-ws-event', {...});
 *   page.told (notices), page.problems (errors, missing files), page.dialogs
 *
 * A picture without a test: node --import tsx practice/look.ts --help
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { systemClock } from '../src/common/clock.ts';
import type { Json } from '../src/common/json.ts';
import { next } from '../src/common/signal.ts';
import { readStart } from '../src/main/settings.ts';
import { type ChromiumShell, startChromium } from '../src/shell/chromium/chromium.ts';
import { pageAddress } from '../src/shell/shell.ts';
import { drive, type PageHandle } from './page-handle.ts';
import { removeFolder } from './until.ts';

/** The browser is closed if no other test file opens a page within this time. */
const NEXT_FILE_MS = 200;

const root = fileURLToPath(new URL('..', import.meta.url));

export interface View {
  readonly html?: string;
  /** The source of a module. Its imports are relative to the project's folder. */
  readonly script?: string;
  readonly styles?: readonly string[];
  readonly query?: string;
  readonly width?: number;
  readonly height?: number;
  /** Answers the requests of the page. Without it, they all fail. */
  readonly answer?: (channel: string, payload: unknown) => unknown;
}

export interface ViewHandle extends PageHandle {
  /** The notices that the page has sent, oldest first. */
  readonly told: { readonly channel: string; readonly payload: unknown }[];
  push(channel: string, payload: Json): void;
}

interface Bench {
  readonly shell: ChromiumShell;
  readonly folder: string;
  readonly views: Map<number, { readonly view: View; readonly told: ViewHandle['told'] }>;
}

let bench: Promise<Bench> | null = null;
let views = 0;
let cancelEnd = () => {};

export async function openPage(view: View): Promise<ViewHandle> {
  cancelEnd();
  bench ??= startBench();
  const { shell, folder, views: open } = await bench;
  views += 1;
  const name = `view-${views}`;
  await writeView(join(folder, 'pages'), name, view);

  const { width = 1300, height = 900 } = view;
  const window = shell.openWindow({ url: pageAddress(name, view.query), kind: 'app', width, height });
  const told: ViewHandle['told'] = [];
  open.set(window.id, { view, told });
  const page = drive(window);
  await next(window.loaded);
  await page.resize({ width, height });
  return Object.assign(page, {
    told,
    push: (channel: string, payload: Json) => window.send(channel, payload),
  });
}

/** Closes the pages. The browser stays open for a moment, because the next test file may need it. */
export async function closeBrowser(): Promise<void> {
  const open = await bench;
  if (!open) return;
  const [last, ...others] = open.shell.windows;
  // One window stays open, because the browser needs it to open the next one.
  for (const window of others) window.close();
  await last?.run('() => localStorage.clear()').catch(() => {});
  cancelEnd = systemClock.after(NEXT_FILE_MS, async () => {
    bench = null;
    await open.shell.quit();
    await removeFolder(open.folder);
  });
}

async function startBench(): Promise<Bench> {
  const folder = mkdtempSync(join(tmpdir(), 'vorn-view-'));
  const pagesFolder = join(folder, 'pages');
  // The workers and the files that they load come from the last build.
  const built = join(root, 'dist/pages');
  if (existsSync(built)) cpSync(built, pagesFolder, { recursive: true });
  cpSync(join(root, 'pages'), pagesFolder, { recursive: true });
  for (const name of ['images', 'assets']) {
    const [from, to] = [join(root, name), join(pagesFolder, name)];
    if (existsSync(from) && !existsSync(to)) symlinkSync(from, to);
  }
  const { browser, browserFlags: flags } = readStart({ ...process.env, VORN_PROFILE: folder }).settings;
  const headless = process.env.VORN_HEADLESS !== '0';
  const shell = await startChromium({ profileFolder: folder, browser, flags, headless, pagesFolder });
  const views: Bench['views'] = new Map();
  shell.receiveMessages(({ window }, { kind, channel, payload }) => {
    const open = views.get(window.id);
    if (kind === 'notice') open?.told.push({ channel, payload });
    else if (open?.view.answer) return open.view.answer(channel, payload);
    else throw new Error(`Nobody answers ${channel}.`);
    return undefined;
  });
  return { shell, folder, views };
}

async function writeView(folder: string, name: string, view: View): Promise<void> {
  const { html = '', script = '', styles = [] } = view;
  const links = ['theme.css', ...styles].map((style) => `<link rel="stylesheet" href="/${style}">`);
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  writeFileSync(
    join(folder, `${name}.html`),
    `<!doctype html><html lang="en"><meta charset="utf-8"><title>${name}</title>${links.join('')}
    <body>${html}<script type="module" src="/${name}.js"></script></body></html>`,
  );
  await build({
    stdin: { contents: script, resolveDir: root, loader: 'ts', sourcefile: `${name}.ts` },
    outfile: join(folder, `${name}.js`),
    bundle: true,
    format: 'esm',
    target: 'es2022',
    sourcemap: 'inline',
    logLevel: 'warning',
  });
}
