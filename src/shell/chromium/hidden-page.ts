import { readJson } from '../../common/json.ts';
import { Emitter } from '../../common/signal.ts';
import type { HiddenPage, HiddenPageOptions } from '../shell.ts';
import { ChromiumPage } from './chromium-page.ts';
import type { Session } from './connection.ts';
import { FreshLines } from './fresh-lines.ts';
import { answerUnseen, KEEP_PACE, Page } from './page.ts';

/** After this many unanswered checks, a page counts as frozen. After one, the computer may have slept. */
const BEATS = 3;
/** A page counts as loaded after this time, because one of its scripts may never arrive. */
const ENOUGH_MS = 3000;

export class ChromiumHiddenPage extends ChromiumPage implements HiddenPage {
  readonly notices = new Emitter<unknown>();
  readonly #browser: Session;
  #lines: FreshLines | undefined;
  #loadLimit: NodeJS.Timeout | undefined;

  constructor(options: HiddenPageOptions, browser: Session) {
    const { origin, noticeFunction: name } = options;
    const prepare = (session: Session, topFrame: string) => {
      this.#lines = new FreshLines(session, topFrame);
      return this.#lines.ready;
    };
    super(new Page(prepare, { origin, binding: { name, script: pageScript(name) } }));
    this.#browser = browser;
    this.page.called.listen(({ text, isTopFrame }) => {
      const notice = isTopFrame ? readJson(text) : null;
      if (notice !== null) this.notices.emit(notice);
    });
    this.page.answerDialog = answerUnseen;
    this.page.navigated.listen(() => this.#limitLoad());
    this.page.crashed.listen(() => this.close());
    this.page.strayed.listen(() => this.close());
    this.page.attached.then(({ session }) => this.#settle(session, options)).catch(() => {});
  }

  get isLoading(): boolean {
    return this.page.isLoading;
  }
  get strayed() {
    return this.page.strayed;
  }
  get hasFreshLines(): boolean {
    return this.#lines?.areOn ?? false;
  }

  async takeFreshLines(): Promise<void> {
    await this.#lines?.turnOnAgain(this.page);
  }

  close(): void {
    this.page.attached
      .then(({ targetId }) => this.#browser.send('Target.closeTarget', { targetId }))
      .catch(() => {});
  }

  async #settle(session: Session, { width, height, patienceMs }: HiddenPageOptions): Promise<void> {
    this.#listenToHeart(session, patienceMs);
    session.on('Page.downloadWillBegin', ({ guid }) => {
      // The player has not asked for the file.
      this.#browser.send('Browser.cancelDownload', { guid }).catch(() => {});
    });
    await session.send('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    });
  }

  #limitLoad(): void {
    clearTimeout(this.#loadLimit);
    this.#loadLimit = setTimeout(() => {
      if (!this.page.isLoading) return;
      this.page.isLoading = false;
      this.page.loaded.emit();
    }, ENOUGH_MS).unref();
  }

  /** Ends a frozen page. Its requests would never fail, and the next page could get the same process. */
  #listenToHeart(session: Session, patienceMs: number): void {
    let missed = 0;
    const beat = setInterval(() => {
      if (missed === BEATS) session.send('Page.crash').catch(() => {});
      missed += 1;
      const hear = () => {
        missed = 0;
      };
      session.send('Runtime.evaluate', { expression: '0' }).then(hear, hear);
    }, patienceMs / BEATS).unref();
    this.closed.listen(() => clearInterval(beat));
  }
}

/**
 * The binding takes only text, so this wraps it for records. A hidden page can't open windows and would wait
 * forever for one. So `window.open` does nothing, and links get `noopener`.
 */
function pageScript(name: string): string {
  return `(() => {
  ${KEEP_PACE}
  const post = globalThis.${name};
  globalThis.${name} = (notice) => post(JSON.stringify(notice));
  window.open = () => null;
  const untie = (event) => event.composedPath()[0].closest?.('a, area, form')?.setAttribute('rel', 'noopener');
  for (const type of ['click', 'submit']) addEventListener(type, untie, true);
})()`;
}
