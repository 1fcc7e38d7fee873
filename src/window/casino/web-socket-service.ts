/*
 * Turns the casino's GraphQL socket into named events with one listener each. `GraphqlSocket`
 * handles the connection and its timing, and calls back for a socket, the greeting, the
 * subscriptions and the delay before a retry. What it hears goes through `#hear`, which either
 * reports a change of the connection or passes a payload to `#handOut`, where the feeds are read.
 * The wanted feeds and the chat are kept here, so that each new connection can subscribe to them
 * again. Set the listeners before connecting, since events are not stored.
 */
import { systemClock } from '../../common/clock.ts';
import { GraphqlSocket, type GraphqlSocketEvent, type GraphqlSubscription } from '../../common/graphql-ws.ts';
import { isRecord, type Json } from '../../common/json.ts';
import { RecentMap } from '../../common/recent.ts';
import { dataOf } from '../../common/replies.ts';
import { liveAddress, openLiveSocket, type StakeBrowserWebSocket } from './bridged-socket.ts';
import {
  type AvailableBalanceUpdate,
  FEEDS,
  type Feed,
  type HouseBetDetail,
  type RainMessageUpdate,
  readAvailableBalance,
  readHouseBet,
  readRainMessage,
  readTextMessage,
  type TextMessageUpdate,
} from './live-feeds.ts';
import { windowSettings } from './window-settings.ts';

export interface LiveEvents {
  systemMessage: string;
  textMessage: TextMessageUpdate;
  rainMessage: RainMessageUpdate;
  debugMessage: string;
  houseBet: HouseBetDetail;
  availableBalance: AvailableBalanceUpdate;
  /** The balance feed has begun. Earlier changes may have been missed. */
  balancesFollowed: null;
  /** The connection has broken, or an attempt has failed. */
  connectionLost: null;
}

/**
 * One slot per event: a second listener for the same name replaces the first.
 */
type Handlers = { [Name in keyof LiveEvents]: ((detail: LiveEvents[Name]) => void) | null };

export const PING_MS = 10_000;
const RECONNECT_STEP_MS = 5000;
const LONGEST_RECONNECT_MS = 30_000;
/**
 * Used as a subscription id beside the feed names, so it must differ from all of them.
 */
const CHAT = 'chat';
const SHORT_TEXT = 200;
const REMEMBERED_MESSAGES = 10_000;

export class WebSocketService {
  /** How many attempts to reconnect may fail in a row. 0: it never reconnects. */
  maxReconnectAttempts = Number.POSITIVE_INFINITY;
  readonly #accessToken: string;
  readonly #casinoUrl: string;
  readonly #live: GraphqlSocket;
  readonly #events: Handlers = {
    systemMessage: null,
    textMessage: null,
    rainMessage: null,
    debugMessage: null,
    houseBet: null,
    availableBalance: null,
    balancesFollowed: null,
    connectionLost: null,
  };
  /**
   * Feeds asked for, whether sent yet or not. A lost connection leaves them in place; only
   * `disconnectAsync` clears them.
   */
  readonly #wanted = new Set<Feed>();
  readonly #seenMessages = new RecentMap<string, true>(REMEMBERED_MESSAGES);
  #chat: GraphqlSubscription | null = null;
  #ignoreErrors = false;
  /**
   * Nothing sets this back, so a service that was disconnected makes no further attempts by
   * itself.
   */
  #isStopped = false;

  /** The cookies and the user agent are not used: the casino's page has its own. */
  constructor(
    accessToken: string,
    _cookieHeader: string,
    _userAgent: string,
    casinoUrl: string,
    clock = systemClock,
  ) {
    this.#accessToken = accessToken;
    this.#casinoUrl = casinoUrl;
    // The callbacks read the fields when they are called, so later changes to the chat, the feeds
    // or the limit apply from the next connection or loss.
    this.#live = new GraphqlSocket({
      openSocket: () => this.#openSocket(),
      greeting: () => this.#greet(),
      subscriptions: () => this.#subscriptions(),
      times: { acknowledgeMs: 10_000, pingMs: PING_MS, staleMs: 35_000 },
      // The third attempt waits 15 s, and from the sixth on it is 30 s. Null ends the attempts.
      reconnectDelay: (attempt) =>
        this.#isStopped || attempt > this.maxReconnectAttempts
          ? null
          : Math.min(RECONNECT_STEP_MS * attempt, LONGEST_RECONNECT_MS),
      closeReason: (loss) => (loss === 'silent' ? 'Sin mensajes' : 'Sin connection_ack'),
      hear: (event) => this.#hear(event),
      clock,
    });
  }

  /** Whether the connection is open and the casino has acknowledged it. */
  get IsConnected(): boolean {
    return this.#live.state === 'ready';
  }

  get heardAt(): number {
    return this.#live.heardAt;
  }

  /**
   * Checked at run time as well as by the types. `Object.hasOwn` keeps inherited names such as
   * `toString` from passing as events.
   */
  on<Name extends keyof LiveEvents>(name: Name, callback: (detail: LiveEvents[Name]) => void): void {
    if (typeof callback !== 'function') throw new Error('El callback debe ser una función');
    if (!Object.hasOwn(this.#events, name)) throw new Error(`Evento no reconocido: ${name}`);
    this.#events[name] = callback as Handlers[Name];
  }

  /** Replaces the current connection. Problems are reported by the message events, not by the promise. */
  async connectAsync(channelId: string, query: string, ignoreErrors = false): Promise<void> {
    // Set before connecting, because `#subscriptions` reads it once the connection is ready.
    // Without a query there is no chat subscription.
    this.#chat = query ? { query, variables: { chatId: channelId } } : null;
    this.#ignoreErrors = ignoreErrors;
    // An address that can't be parsed is reported here, and no connection is begun.
    if (URL.canParse(this.#casinoUrl)) this.#live.connect();
    else this.#reportTrouble(`"${this.#casinoUrl}" no es una dirección`);
  }

  /**
   * The promise doesn't tell whether the subscription was sent: before the acknowledgement it is
   * only noted.
   */
  async subscribeToHouseBets(): Promise<void> {
    this.#follow('houseBets');
  }

  async subscribeToAvailableBalances(): Promise<void> {
    this.#follow('availableBalances');
  }

  /** Closes the connection and ends all reconnecting. */
  async disconnectAsync(): Promise<void> {
    // Set before the close, so that a loss reported from now on gets no new attempt.
    this.#isStopped = true;
    this.#wanted.clear();
    // Read before the close, which changes the state. While idle or between two attempts, no
    // disconnection is announced.
    const wasOpen = this.#live.state !== 'idle' && this.#live.state !== 'waiting';
    this.#live.close(1000, 'Desconectado por la aplicación');
    if (wasOpen) this.#emit('systemMessage', 'WebSocket desconectado');
  }

  #openSocket(): StakeBrowserWebSocket {
    this.#emit('debugMessage', `Conectando a WebSocket: ${liveAddress(this.#casinoUrl)}`);
    this.#emit('debugMessage', `Página del casino: ${this.#casinoUrl}`);
    return openLiveSocket(this.#casinoUrl);
  }

  /**
   * Supplies the payload of `connection_init`, the first message on each connection.
   */
  async #greet(): Promise<Json> {
    const { lockdownToken } = await windowSettings();
    return { accessToken: this.#accessToken, language: 'en', lockdownToken };
  }

  /**
   * A generator reads the current chat and feeds each time it is run. A set keeps its order, so
   * feeds are subscribed to in the order they were first asked for.
   */
  *#subscriptions(): Generator<readonly [string, GraphqlSubscription]> {
    if (this.#chat) yield [CHAT, this.#chat];
    for (const feed of this.#wanted) yield [feed, FEEDS[feed]];
  }

  #follow(feed: Feed): void {
    const isNew = !this.#wanted.has(feed);
    // Must come before `renew`, which gets only the feed's name: the query itself is supplied by
    // `#subscriptions`.
    this.#wanted.add(feed);
    const isSent = this.#live.renew(feed);
    // Only the first subscription on a running connection counts as a beginning. If it couldn't be
    // sent yet, `#hear` announces it when the connection is ready, so it isn't announced twice.
    if (isSent && isNew && feed === 'availableBalances') this.#emit('balancesFollowed', null);
    const state = isSent ? 'enviada' : 'pendiente: WebSocket aún no conectado';
    this.#emit('debugMessage', `Suscripción ${feed} ${state}`);
  }

  #hear(event: GraphqlSocketEvent): void {
    switch (event.type) {
      case 'ready':
        // After a reconnection too, because balances may have changed while nothing was connected.
        if (this.#wanted.has('availableBalances')) this.#emit('balancesFollowed', null);
        return this.#emit('systemMessage', 'WebSocket conectado correctamente');
      case 'received':
        return this.#emit('debugMessage', `Mensaje recibido${shorten(event.text)}`);
      case 'next':
        return this.#handOut(event.payload);
      case 'unreadable':
        return this.#reportUnreadable(event.error);
      case 'trouble':
        return this.#reportTrouble(event.message || 'Desconocido');
      case 'lost':
        return this.#reportLoss(event);
    }
  }

  /** Tells feeds apart by their content: a renewed subscription may still deliver under its old id. */
  #handOut(payload: unknown): void {
    const data = dataOf(payload);
    // Each reader gets its own field of the same payload, and a field that is absent yields
    // nothing.
    const balance = readAvailableBalance(data.availableBalances);
    if (balance) this.#emit('availableBalance', balance);

    const houseBet = readHouseBet(data.houseBets);
    if (houseBet) {
      const { gameName, payoutMultiplier, betIdNumber } = houseBet;
      this.#emit('debugMessage', `${gameName} - ${payoutMultiplier}x - ID: casino:${betIdNumber}`);
      this.#emit('houseBet', houseBet);
    }

    const message = data.chatMessages;
    if (!isRecord(message) || typeof message.id !== 'string' || this.#seenMessages.has(message.id)) return;
    // Remembered before it is read, so a message of a kind that neither reader knows isn't
    // examined again. Only the latest ids are kept.
    this.#seenMessages.set(message.id, true);
    const text = readTextMessage(message);
    if (text) this.#emit('textMessage', text);
    const rain = readRainMessage(message);
    if (rain) this.#emit('rainMessage', rain);
  }

  #reportLoss({ loss, reason, retryInMs }: Extract<GraphqlSocketEvent, { type: 'lost' }>): void {
    // A close is told to the user, while a connection given up by this side appears only among the
    // debug messages.
    if (loss === 'closed') {
      this.#emit('systemMessage', `Conexión cerrada: ${reason || 'Sin razón proporcionada'}`);
    } else this.#emit('debugMessage', `Reconectando WebSocket: ${reason}`);
    // Null means that no further attempt is planned.
    if (retryInMs !== null) {
      this.#emit('debugMessage', `Reconexión (intento ${this.#live.attempts}) en ${retryInMs} ms...`);
    }
    // Comes last, because the listener may disconnect this service and set up another one during
    // the call. The messages about the loss are out by then.
    this.#emit('connectionLost', null);
  }

  #reportTrouble(message: string): void {
    // `ignoreErrors` silences only the system message. The debug message is sent in either case,
    // and unreadable messages aren't affected.
    if (!this.#ignoreErrors) this.#emit('systemMessage', `Error de conexión: ${message}`);
    this.#emit('debugMessage', `Error de conexión: ${message}`);
  }

  #reportUnreadable({ message }: Error): void {
    this.#emit('debugMessage', `Error al procesar mensaje: ${message}`);
    this.#emit('systemMessage', `Mensaje ilegible: ${message}`);
  }

  /**
   * Calls the listener directly, so it has finished before the next statement here runs. Without a
   * listener the event is dropped.
   */
  #emit<Name extends keyof LiveEvents>(name: Name, detail: LiveEvents[Name]): void {
    this.#events[name]?.(detail);
  }
}

/**
 * Brings its own colon, so the caller adds no separator. A text of 150 characters is shown whole,
 * one of 500 is cut to its first 200.
 */
function shorten(text: string): string {
  return text.length < SHORT_TEXT ? `: ${text}` : ` (truncado): ${text.slice(0, SHORT_TEXT)}...`;
}
