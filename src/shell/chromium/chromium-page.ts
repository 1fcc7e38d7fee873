import type { Json } from '../../common/json.ts';
import type { ShellPage } from '../shell.ts';
import type { Page } from './page.ts';

/** The common part of windows and hidden pages. */
export abstract class ChromiumPage implements ShellPage {
  readonly page: Page;

  constructor(page: Page) {
    this.page = page;
  }

  get url(): string {
    return this.page.url;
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

  abstract close(): void;
}
