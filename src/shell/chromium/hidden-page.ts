import type { Json } from '../../common/json.ts';
import { Emitter } from '../../common/signal.ts';
import type { HiddenPage, HiddenPageOptions } from '../shell.ts';
import type { Session } from './connection.ts';
import { answerUnseen, Page } from './page.ts';

export class ChromiumHiddenPage implements HiddenPage {
  readonly page: Page;
  readonly notices = new Emitter<unknown>();
  readonly #browser: Session;

  constructor({ width, height, noticeFunction }: HiddenPageOptions, browser: Session) {
    this.#browser = browser;
    this.page = new Page({ name: noticeFunction, script: noticeScript(noticeFunction) });
    this.page.called.listen(({ text, isTopFrame }) => {
      if (isTopFrame) this.notices.emit(JSON.parse(text));
    });
    this.page.answerDialog = answerUnseen;
    this.page.crashed.listen(() => this.close());
    this.page.attached
      .then(({ session }) =>
        session.send('Emulation.setDeviceMetricsOverride', {
          width,
          height,
          deviceScaleFactor: 1,
          mobile: false,
        }),
      )
      .catch(() => {});
  }

  get url(): string {
    return this.page.url;
  }
  get isLoading(): boolean {
    return this.page.isLoading;
  }
  get isClosed(): boolean {
    return this.page.isClosed;
  }
  get navigated() {
    return this.page.navigated;
  }
  get loaded() {
    return this.page.loaded;
  }
  get failed() {
    return this.page.failed;
  }
  get crashed() {
    return this.page.crashed;
  }
  get closed() {
    return this.page.closed;
  }

  navigate(url: string): Promise<void> {
    return this.page.navigate(url);
  }

  run<T>(functionSource: string, ...args: Json[]): Promise<T> {
    return this.page.run(functionSource, args);
  }

  close(): void {
    this.page.attached
      .then(({ targetId }) => this.#browser.send('Target.closeTarget', { targetId }))
      .catch(() => {});
  }
}

/** The binding takes a text; the page hands over a record. A window of its own would have no place to open. */
function noticeScript(name: string): string {
  return `(() => {
  const post = globalThis.${name};
  globalThis.${name} = (notice) => post(JSON.stringify(notice));
  window.open = () => null;
})()`;
}
