import { Emitter } from '../../common/signal.ts';
import type { HiddenPage, HiddenPageOptions } from '../shell.ts';
import { ChromiumPage } from './chromium-page.ts';
import type { Session } from './connection.ts';
import { answerUnseen, Page } from './page.ts';

export class ChromiumHiddenPage extends ChromiumPage implements HiddenPage {
  readonly notices = new Emitter<unknown>();
  readonly #browser: Session;

  constructor({ width, height, noticeFunction }: HiddenPageOptions, browser: Session) {
    super(new Page({ name: noticeFunction, script: noticeScript(noticeFunction) }));
    this.#browser = browser;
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

  get isLoading(): boolean {
    return this.page.isLoading;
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
