import type { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Account } from './accounts.ts';
import { cut, execute, type Operation, type Resolvers, readArgs, readOperation } from './graphql/execute.ts';
import { Refusal } from './refusal.ts';

export type Feed =
  'houseBets' | 'availableBalances' | 'chatMessages' | 'crash' | 'crashMultiplier' | 'slide' | 'allSportBets';

/** The part of a socket that the casino uses. */
export type Peer = Pick<WebSocket, 'protocol' | 'send' | 'close' | 'terminate'> & Pick<EventEmitter, 'on'>;

export interface LiveSocket {
  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Serves an open socket, also one that does not use the network. */
  serve(peer: Peer): void;
  /** Sends an event to all subscribers, or only to those of one account or one chat. */
  publish(feed: Feed, value: unknown, only?: { account?: Account; chatId?: string }): void;
  readonly connections: number;
  /** The number of subscriptions to a feed, of all accounts or one. */
  listeners(feed: Feed, of?: Account): number;
  /** Closes all connections with this code. Without a code, they break off like a lost connection. */
  drop(code?: number): void;
}

interface Connection {
  readonly socket: Peer;
  account: Account | null;
  readonly subscriptions: Map<string, Operation>;
}

interface Message {
  readonly type?: unknown;
  readonly id?: unknown;
  readonly payload?: Record<string, unknown>;
}

/** The client broke the protocol. The connection is closed with this code. */
class Closing extends Error {
  readonly code: number;

  constructor(code: number, reason: string) {
    super(reason);
    this.code = code;
  }
}

function readMessage(text: string): Message {
  try {
    const message: unknown = JSON.parse(text);
    if (typeof message === 'object' && message !== null) return message;
  } catch {
    // Not JSON: refused below.
  }
  throw new Closing(4400, 'Invalid message received');
}

const PROTOCOL = 'graphql-transport-ws';
const INIT_TIMEOUT_MS = 10_000;

export function createLiveSocket(
  findAccount: (token: unknown) => Account | undefined,
  examples: Readonly<Record<Feed, unknown>>,
): LiveSocket {
  const connections = new Set<Connection>();
  const server = new WebSocketServer({
    noServer: true,
    handleProtocols: (offered) => (offered.has(PROTOCOL) ? PROTOCOL : false),
  });

  const resolvers: Resolvers = Object.fromEntries(
    Object.entries(examples).map(([feed, example]) => [
      feed,
      { args: feed === 'chatMessages' ? ['chatId'] : [], resolve: () => example },
    ]),
  );

  function receive(connection: Connection, text: string): void {
    const { socket, subscriptions } = connection;
    const send = (message: object) => socket.send(JSON.stringify(message));
    const { type, id, payload } = readMessage(text);
    if (type === 'ping') send({ type: 'pong' });
    else if (type === 'pong') return;
    else if (type === 'connection_init') {
      if (connection.account) throw new Closing(4429, 'Too many initialisation requests');
      const account = findAccount(payload?.accessToken);
      if (!account) throw new Closing(4403, 'Forbidden');
      connection.account = account;
      send({ type: 'connection_ack' });
    } else if (!connection.account) throw new Closing(4401, 'Unauthorized');
    else if (typeof id !== 'string' || !id) throw new Closing(4400, 'Invalid message received');
    else if (type === 'complete') subscriptions.delete(id);
    else if (type !== 'subscribe') throw new Closing(4400, 'Invalid message received');
    else if (subscriptions.has(id)) throw new Closing(4409, `Subscriber for ${id} already exists`);
    else {
      try {
        subscriptions.set(id, readSubscription(payload ?? {}));
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        send({ id, type: 'error', payload: [{ errorType: error.errorType, message: error.message }] });
      }
    }
  }

  /** Tries the subscription on the examples, so that a wrong field fails now and not at the first event. */
  function readSubscription(payload: Record<string, unknown>): Operation {
    const operation = readOperation(payload);
    if (operation.kind !== 'subscription')
      throw new Refusal('graphQL', 'Only subscriptions are answered here.');
    if (operation.fields.length !== 1) throw new Refusal('graphQL', 'A subscription has one root field.');
    execute(operation, resolvers);
    return operation;
  }

  function serve(peer: Peer): void {
    if (peer.protocol !== PROTOCOL) return peer.close(4406, 'Subprotocol not acceptable');
    const connection: Connection = { socket: peer, account: null, subscriptions: new Map() };
    connections.add(connection);
    const timer = setTimeout(() => {
      if (!connection.account) peer.close(4408, 'Connection initialisation timeout');
    }, INIT_TIMEOUT_MS);
    peer.on('message', (data) => {
      try {
        receive(connection, String(data));
      } catch (error) {
        if (!(error instanceof Closing)) throw error;
        peer.close(error.code, error.message);
      }
    });
    peer.on('error', () => peer.terminate());
    peer.on('close', () => {
      clearTimeout(timer);
      connections.delete(connection);
    });
  }

  return {
    serve,
    accept: (request, socket, head) => server.handleUpgrade(request, socket, head, serve),
    publish(feed, value, { account, chatId } = {}) {
      for (const connection of connections) {
        if (account && connection.account !== account) continue;
        for (const [id, operation] of connection.subscriptions) {
          const [field] = operation.fields;
          if (field?.name !== feed) continue;
          if (chatId !== undefined && readArgs(operation, field).chatId !== chatId) continue;
          const data = { [field.alias]: cut(operation, field, value) };
          connection.socket.send(JSON.stringify({ id, type: 'next', payload: { data } }));
        }
      }
    },
    get connections() {
      return connections.size;
    },
    listeners: (feed, of) =>
      [...connections]
        .filter(({ account }) => !of || account === of)
        .flatMap(({ subscriptions }) => [...subscriptions.values()])
        .filter(({ fields }) => fields[0]?.name === feed).length,
    drop(code) {
      for (const { socket } of connections) {
        if (code === undefined) socket.terminate();
        else socket.close(code);
      }
    },
  };
}
