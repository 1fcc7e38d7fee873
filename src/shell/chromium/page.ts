import type { Json } from '../../common/json.ts';
import { Emitter, next } from '../../common/signal.ts';
import { type LoadFailure, originOf } from '../shell.ts';
import type { Session } from './connection.ts';
import { loadFailure } from './load-failure.ts';

/** A place where a page's scripts run: one document of one frame. */
export interface ScriptContext {
  readonly id: string;
  readonly frameId: string;
  /** The browser's names of the functions that it holds for us, by their sources. */
  readonly functions: Map<string, Promise<string | undefined>>;
}

/** What makes a page one of a single site. All that it shows of others is as if it weren't there. */
export interface Home {
  readonly origin: string;
  /** A function of its documents that calls us with one text, and the script that wraps it before all others. */
  readonly binding: { readonly name: string; readonly script: string };
}

/** Further commands that the browser is to have before the first document. */
type Prepare = (session: Session, topFrame: string) => Promise<unknown>;

export interface BindingCall {
  readonly text: string;
  readonly context: ScriptContext;
  readonly isTopFrame: boolean;
  /** The address that the calling document was loaded from. */
  readonly documentUrl: string;
}

export interface Dialog {
  /** What the page asks, or what it holds up: its own closing, or the way to another document. */
  readonly type: 'alert' | 'confirm' | 'prompt' | 'close' | 'leave';
  readonly message: string;
}

/** A page that nobody sees would stand still at its first dialog. Nothing is agreed to in the player's name. */
export function answerUnseen({ type }: Dialog): boolean {
  return type !== 'confirm' && type !== 'prompt';
}

/**
 * For the script that a page begins with: the browser freezes pages that have been out of sight for some minutes, to
 * spare the battery, but none that holds a lock.
 */
export const KEEP_PACE = `if (window === top)
    navigator.locks?.request('vorn-pace', { mode: 'shared' }, () => new Promise(() => {})).catch(() => {});`;

const CRASHED = 'The page has crashed.';

/**
 * A page through which bets go without a rest never finds the time to clear up by itself until it holds twice the
 * memory. It takes some 50 ms.
 */
const CLEAR_UP_MS = 30_000;

/** A page of the browser, in a window or without one. What is asked of it waits until it is there. */
export class Page {
  url = '';
  isLoading = true;
  isClosed = false;
  readonly navigated = new Emitter<string>();
  readonly loaded = new Emitter();
  readonly failed = new Emitter<LoadFailure>();
  readonly crashed = new Emitter();
  /** The top frame has gone to this address, which is none of the page's own site. */
  readonly strayed = new Emitter<string>();
  readonly closed = new Emitter();
  readonly called = new Emitter<BindingCall>();
  /** Answers a dialog in the player's place; undefined leaves it to him. */
  answerDialog: (dialog: Dialog) => boolean | undefined = () => undefined;
  /** The browser's name of the page and our conversation with it. */
  readonly attached: Promise<{ readonly targetId: string; readonly session: Session }>;

  readonly #home: Home | undefined;
  readonly #prepare: Prepare;
  #resolve: (attached: { targetId: string; session: Session }) => void = () => {};
  #reject: (reason: Error) => void = () => {};
  readonly #contexts = new Map<number, ScriptContext>();
  readonly #contextCreated = new Emitter<ScriptContext>();
  readonly #documents = new Map<string, string>();
  /** Ends every script that still runs, with the reason. */
  readonly #interrupted = new Emitter<string>();
  /** Why no script can run before the page loads again; "" when one can. */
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

  /** The browser has made the page, and holds it until the last of these commands: so none is awaited before. */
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
    // A page that is sent on before it has answered may lose the events of that first load.
    await this.orCrash(Promise.all(commands));
    this.#resolve({ targetId, session });
    if (!this.#home) return;
    const clearUp = setInterval(() => {
      // Fails only when the page has gone.
      session.send('HeapProfiler.collectGarbage').catch(() => clearInterval(clearUp));
    }, CLEAR_UP_MS).unref();
  }

  /** The answer to a command; a page that crashes gives none. */
  orCrash<T>(answer: Promise<T>): Promise<T> {
    const crashed = next(this.crashed).then(() => Promise.reject(new Error(CRASHED)));
    return Promise.race([answer, crashed]);
  }

  /** The page has closed, or never came to be. */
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

  /** It has crashed, and nobody has loaded it again. */
  get isGone(): boolean {
    return this.#gone !== '';
  }

  async navigate(url: string): Promise<void> {
    this.isLoading = true;
    const { session } = await this.attached;
    const { errorText, loaderId = '' } = await session.send('Page.navigate', { url });
    if (errorText === 'net::ERR_ABORTED') this.failed.emit(loadFailure(url, errorText));
    // The old document still shows; the failure is told when the browser's error page has taken its place.
    else if (errorText) this.#failure = { loaderId, description: errorText };
  }

  /**
   * Calls a function in the document that the page shows now, never in a later one: the page may leave for
   * another address while the call is on its way. What browsers allow only after a click needs `asClick`.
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

  /** Calls a function in one document, or in the one that shows now, with a text, and waits for nothing. */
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

  get #top(): ScriptContext | undefined {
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
        // The browser's own blank page comes before the first document.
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
    // Not the end of the load: one picture that never comes would hold up every bet.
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

/** Each bet calls the same long function: its source goes over once, and then a name that ends with the document. */
function handOver(
  session: Session,
  source: string,
  { id, functions }: ScriptContext,
): Promise<string | undefined> {
  const known = functions.get(source);
  if (known) return known;
  const name = session
    .send('Runtime.evaluate', { expression: `(${source})`, uniqueContextId: id })
    .then(({ result }) => result.objectId);
  functions.set(source, name);
  return name;
}

/** The browser's own name for the values that a page has logged or thrown: it holds them until we let go. */
const HELD_VALUES = 'console';

function letGo(session: Session): void {
  session.send('Runtime.releaseObjectGroup', { objectGroup: HELD_VALUES }).catch(() => {});
}

function whyItFailed(details: {
  text: string;
  exception?: { description?: string; value?: unknown };
}): string {
  const text = details.exception?.description ?? String(details.exception?.value ?? details.text);
  // The description of an error is "Name: message" and its stack.
  return text.replace(/\n {4}at [\s\S]*$/, '').replace(/^\w*Error: /, '');
}
