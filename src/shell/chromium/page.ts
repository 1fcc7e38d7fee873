import type { Json } from '../../common/json.ts';
import { Emitter, next } from '../../common/signal.ts';
import { type LoadFailure, originOf } from '../shell.ts';
import type { Session } from './connection.ts';
import { loadFailure } from './load-failure.ts';

/** One document of one frame, in which the page's scripts run. */
export interface ExecutionContext {
  readonly id: string;
  readonly frameId: string;
  /** The browser's ids for the functions that the document already has, by their source text. */
  readonly functions: Map<string, Promise<string | undefined>>;
}

/** Ties a page to one site. Documents of other sites are ignored. */
export interface Home {
  readonly origin: string;
  /** A global function in the documents that sends us text. `script` wraps it before other scripts run. */
  readonly binding: { readonly name: string; readonly script: string };
}

/** Sends further commands that the browser must have before the first document. */
type Prepare = (session: Session, topFrame: string) => Promise<unknown>;

export interface BindingCall {
  readonly text: string;
  readonly context: ExecutionContext;
  readonly isTopFrame: boolean;
  /** The address that the calling document was loaded from. */
  readonly documentUrl: string;
}

export interface Dialog {
  /** `close` and `leave`: the page wants to be asked before it closes or loads another document. */
  readonly type: 'alert' | 'confirm' | 'prompt' | 'close' | 'leave';
  readonly message: string;
}

/** Answers a dialog that nobody sees, so that the page goes on. Agrees to nothing for the player. */
export function answerUnseen({ type }: Dialog): boolean {
  return type !== 'confirm' && type !== 'prompt';
}

/**
 * Part of the script that runs first in a page. The browser freezes pages that have been out of sight for
 * some minutes, but not pages that hold a lock.
 */
export const KEEP_PACE = `if (window === top)
    navigator.locks?.request('vorn-pace', { mode: 'shared' }, () => new Promise(() => {})).catch(() => {});`;

const CRASHED = 'The page has crashed.';

/**
 * How often a page frees its memory, which takes about 50 ms. During fast bets, the browser itself would only
 * do so when the page holds twice as much.
 */
const CLEAR_UP_MS = 30_000;

/** A page of the browser, with or without a window. Calls wait until the browser has made the page. */
export class Page {
  url = '';
  isLoading = true;
  isClosed = false;
  readonly navigated = new Emitter<string>();
  readonly loaded = new Emitter();
  readonly failed = new Emitter<LoadFailure>();
  readonly crashed = new Emitter();
  /** The top frame has left the page's own site. The value is the new address. */
  readonly strayed = new Emitter<string>();
  readonly closed = new Emitter();
  readonly called = new Emitter<BindingCall>();
  /** Answers a dialog for the player. Undefined: the player answers it. */
  answerDialog: (dialog: Dialog) => boolean | undefined = () => undefined;
  /** Resolves when the browser has made the page. `targetId` is the browser's id for it. */
  readonly attached: Promise<{ readonly targetId: string; readonly session: Session }>;

  readonly #home: Home | undefined;
  readonly #prepare: Prepare;
  #resolve: (attached: { targetId: string; session: Session }) => void = () => {};
  #reject: (reason: Error) => void = () => {};
  readonly #contexts = new Map<number, ExecutionContext>();
  readonly #contextCreated = new Emitter<ExecutionContext>();
  readonly #documents = new Map<string, string>();
  /** Makes all running calls fail, with this reason. */
  readonly #interrupted = new Emitter<string>();
  /** Why no script can run before the page loads again. Empty: scripts can run. */
  #gone = '';
  #failure = { loaderId: '', description: '' };
  #topFrame = '';
  #isLeaving = false;

  constructor(prepare: Prepare, home?: Home) {
    this.#prepare = prepare;
    this.#home = home;
    this.attached = new Promise((resolve, reject) => {
      this.#resolve = resolve;
      this.#reject = reject;
    });
    this.attached.catch(() => {});
  }

  /** The browser holds the new page until the last command, so all must be sent without waiting. */
  async attach(targetId: string, session: Session): Promise<void> {
    this.#topFrame = targetId;
    this.#watchScripts(session);
    this.#watchDocuments(session);
    session.ended.listen((reason) => this.end(reason));
    const commands = [
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      this.#prepare(session, targetId),
    ];
    if (this.#home) {
      const { name, script } = this.#home.binding;
      commands.push(
        session.send('Runtime.addBinding', { name }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
      );
    }
    commands.push(session.send('Inspector.enable'), session.send('Runtime.runIfWaitingForDebugger'));
    // If the page navigates before it has answered, the events of its first load may be lost.
    await this.orCrash(Promise.all(commands));
    this.#resolve({ targetId, session });
    if (!this.#home) return;
    const clearUp = setInterval(() => {
      // Fails only if the page has gone.
      session.send('HeapProfiler.collectGarbage').catch(() => clearInterval(clearUp));
    }, CLEAR_UP_MS).unref();
  }

  /** Waits for the answer to a command. Fails if the page crashes, because then no answer comes. */
  orCrash<T>(answer: Promise<T>): Promise<T> {
    const crashed = next(this.crashed).then(() => Promise.reject(new Error(CRASHED)));
    return Promise.race([answer, crashed]);
  }

  /** Called when the page has closed, or could not be made. */
  end(reason: string): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.#reject(new Error(reason));
    this.#lose(reason);
    this.closed.emit();
  }

  #lose(reason: string): void {
    this.isLoading = false;
    this.#contexts.clear();
    this.#gone = reason;
    this.#interrupted.emit(reason);
  }

  /** Whether the page has closed, or has crashed and was not loaded again. */
  get isGone(): boolean {
    return this.#gone !== '';
  }

  async navigate(url: string): Promise<void> {
    this.isLoading = true;
    const { session } = await this.attached;
    const { errorText, loaderId = '' } = await session.send('Page.navigate', { url });
    if (errorText === 'net::ERR_ABORTED') this.failed.emit(loadFailure(url, errorText));
    // The page still shows the old document. `failed` follows when the browser's error page is there.
    else if (errorText) this.#failure = { loaderId, description: errorText };
  }

  /**
   * Calls a function in the current document. Fails if another document replaces it before the function has
   * ended. `asClick` allows what browsers only allow after a click.
   */
  async run<T>(functionSource: string, args: readonly Json[] = [], asClick = false): Promise<T> {
    const { session } = await this.attached;
    if (this.#gone) throw new Error(this.#gone);
    let leave = () => {};
    const interrupted = new Promise<never>((_, reject) => {
      leave = this.#interrupted.listen((reason) => reject(new Error(reason)));
    });
    const call = async () => {
      const context =
        this.#top ?? (await next(this.#contextCreated, ({ frameId }) => frameId === this.#topFrame));
      return session.send('Runtime.callFunctionOn', {
        functionDeclaration: 'function (args) { return this(...JSON.parse(args)); }',
        objectId: await handOver(session, functionSource, context),
        arguments: [{ value: JSON.stringify(args) }],
        awaitPromise: true,
        returnByValue: true,
        objectGroup: HELD_VALUES,
        userGesture: asClick,
      });
    };
    const { result, exceptionDetails } = await Promise.race([call(), interrupted]).finally(leave);
    if (exceptionDetails) {
      letGo(session);
      throw new Error(whyItFailed(exceptionDetails));
    }
    return result.value as T;
  }

  /** Calls a function with a text, without waiting. Default: in the current document. */
  tell(functionSource: string, text: string, context = this.#top): void {
    if (!context) return;
    const call = async () => {
      const { session } = await this.attached;
      await session.send('Runtime.callFunctionOn', {
        functionDeclaration: 'function (text) { this(text); }',
        objectId: await handOver(session, functionSource, context),
        arguments: [{ value: text }],
        silent: true,
      });
    };
    call().catch(() => {});
  }

  get #top(): ExecutionContext | undefined {
    for (const context of this.#contexts.values()) if (context.frameId === this.#topFrame) return context;
    return undefined;
  }

  #isHome(origin: string): boolean {
    return !this.#home || this.#home.origin === origin;
  }

  #watchScripts(session: Session): void {
    session.on('Runtime.executionContextCreated', ({ context: { id, uniqueId, origin, auxData } }) => {
      const { isDefault, frameId } = auxData as { isDefault: boolean; frameId: string };
      if (!isDefault || !this.#isHome(origin)) return;
      const context = { id: uniqueId, frameId, functions: new Map() };
      this.#contexts.set(id, context);
      this.#gone = '';
      this.#contextCreated.emit(context);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => {
      this.#contexts.clear();
      this.#interrupted.emit('The page has left for another address.');
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const context = this.#contexts.get(executionContextId);
      if (!context || name !== this.#home?.binding.name) return;
      this.called.emit({
        text: payload,
        context,
        isTopFrame: context.frameId === this.#topFrame,
        documentUrl: this.#documents.get(context.frameId) ?? '',
      });
    });
    session.on('Runtime.consoleAPICalled', () => letGo(session));
    session.on('Runtime.exceptionThrown', () => letGo(session));
    session.on('Inspector.targetCrashed', () => {
      this.#lose(CRASHED);
      this.crashed.emit();
    });
  }

  #watchDocuments(session: Session): void {
    session.on('Page.frameNavigated', ({ frame: { id, url, unreachableUrl, loaderId } }) => {
      this.#documents.set(id, url);
      if (id !== this.#topFrame) return;
      this.#isLeaving = false;
      if (!unreachableUrl && !this.#isHome(originOf(url))) {
        this.url = '';
        // Before the first document, the browser shows a blank page of its own.
        if (/^https?:/.test(url)) this.strayed.emit(url);
        return;
      }
      this.url = url;
      this.isLoading = !unreachableUrl;
      this.navigated.emit(url);
      if (!unreachableUrl) return;
      const known = this.#failure.loaderId === loaderId;
      this.failed.emit(loadFailure(unreachableUrl, known ? this.#failure.description : undefined));
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === this.#topFrame) this.url = url;
    });
    const leave = ({ frameId }: { frameId: string }) => {
      if (frameId === this.#topFrame) this.#isLeaving = true;
    };
    session.on('Page.frameStartedNavigating', leave);
    session.on('Page.frameRequestedNavigation', leave);
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== this.#topFrame) return;
      this.isLoading = false;
      this.#isLeaving = false;
    });
    // Doesn't wait for the end of the load: a picture that never arrives would delay all bets.
    session.on('Page.domContentEventFired', () => {
      if (!this.url || this.url.startsWith('chrome-error:')) return;
      this.isLoading = false;
      this.loaded.emit();
    });
    session.on('Page.javascriptDialogOpening', ({ type, message }) => {
      const wish = type === 'beforeunload' ? (this.#isLeaving ? 'leave' : 'close') : type;
      const accept = this.answerDialog({ type: wish as Dialog['type'], message });
      if (accept !== undefined) session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
  }
}

/** Returns the browser's id for a function. Sends the long source only once to each document. */
function handOver(
  session: Session,
  source: string,
  { id, functions }: ExecutionContext,
): Promise<string | undefined> {
  const known = functions.get(source);
  if (known) return known;
  const name = session
    .send('Runtime.evaluate', { expression: `(${source})`, uniqueContextId: id })
    .then(({ result }) => result.objectId);
  functions.set(source, name);
  return name;
}

/** The browser's name for the values that a page logs or throws. It keeps them until we release them. */
const HELD_VALUES = 'console';

function letGo(session: Session): void {
  session.send('Runtime.releaseObjectGroup', { objectGroup: HELD_VALUES }).catch(() => {});
}

function whyItFailed(details: {
  text: string;
  exception?: { description?: string; value?: unknown };
}): string {
  const text = details.exception?.description ?? String(details.exception?.value ?? details.text);
  // The description of an error is "Name: message", followed by its stack.
  return text.replace(/\n {4}at [\s\S]*$/, '').replace(/^\w*Error: /, '');
}
