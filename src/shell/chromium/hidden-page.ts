import { readJson } from '../../common/json.ts';
import { Emitter } from '../../common/signal.ts';
import type { HiddenPage, HiddenPageOptions } from '../shell.ts';
import { ChromiumPage } from './chromium-page.ts';
import type { Session } from './connection.ts';
import { FreshLines } from './fresh-lines.ts';
import { answerUnseen, KEEP_PACE, Page } from './page.ts';

/** Its page may miss so many beats: the computer may have slept in between. */
const BEATS = 3;
/** Requests run in a document that still waits for its last scripts: one of them may never come. */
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
      // Nobody has asked for the file.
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

  /** A frozen page would keep its requests for ever, and its process would take its successor in. */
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
 * The binding takes a text; the page hands over a record. A window of its own would have no place to open, and the
 * page would wait for it for ever unless the link forgoes all ties to that window.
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
