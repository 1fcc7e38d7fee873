import { Agent, request } from 'node:https';
import type { ConnectionOptions as TlsOptions } from 'node:tls';
import { WebSocket } from 'ws';
import type { Simulator } from './simulator.ts';

export interface Reply {
  readonly status: number;
  readonly text: string;
  // biome-ignore lint/suspicious/noExplicitAny: tests look into replies of many shapes.
  readonly json: any;
}

/** A client without a browser. It trusts only the casino's certificate. */
export function connectClient(simulator: Simulator, token = simulator.account.token) {
  const agent = new Agent({
    ca: simulator.certificate,
    servername: simulator.host,
    keepAlive: true,
    maxSockets: 20,
  });
  let bets = 0;

  const send = (method: string, path: string, body = '', headers: Record<string, string> = {}) =>
    new Promise<Reply>((resolve, reject) => {
      const options = { agent, port: simulator.port, host: '127.0.0.1', method, path, headers };
      const outgoing = request(options, async (response) => {
        const parts: Buffer[] = [];
        for await (const part of response) parts.push(part);
        const text = Buffer.concat(parts).toString();
        const json = response.headers['content-type']?.startsWith('application/json')
          ? JSON.parse(text)
          : null;
        resolve({ status: response.statusCode ?? 0, text, json });
      });
      outgoing.on('error', reject);
      outgoing.end(body);
    });
  const post = (path: string, body: unknown, headers = {}) =>
    send('POST', path, typeof body === 'string' ? body : JSON.stringify(body), {
      'content-type': 'application/json',
      'x-access-token': token,
      ...headers,
    });

  return {
    send,
    post,
    graphql: (query: string, variables = {}) => post('/_api/graphql', { query, variables }),
    /** Places a dice bet with a new identifier. `fields` overrides fields of the request. */
    roll: (fields: object = {}) =>
      post('/_api/casino/dice/roll', {
        target: 50.5,
        condition: 'above',
        identifier: `roll-${++bets}`,
        amount: 0.001,
        currency: 'btc',
        ...fields,
      }),
    listen: () => openLiveSocket(simulator),
    close: () => agent.destroy(),
  };
}

/** Opens a live socket that keeps its messages, so that tests can wait for them. */
async function openLiveSocket(simulator: Simulator) {
  // The connection goes to this machine's address, but the certificate is for the host name.
  const trust: TlsOptions = { ca: simulator.certificate, servername: simulator.host };
  const address = `wss://127.0.0.1:${simulator.port}/_api/websockets`;
  const socket = new WebSocket(address, 'graphql-transport-ws', trust);
  // biome-ignore lint/suspicious/noExplicitAny: as above.
  const messages: any[] = [];
  const waiting = new Set<() => void>();
  const closed = new Promise<number>((resolve) => socket.on('close', resolve));
  socket.on('message', (data) => {
    messages.push(JSON.parse(String(data)));
    for (const look of waiting) look();
  });
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
  return {
    messages,
    closed,
    send: (message: object) => socket.send(JSON.stringify(message)),
    /** Takes the first message of this type out of `messages`. Waits if there is none. */
    // biome-ignore lint/suspicious/noExplicitAny: as above.
    next: (type: string, id?: string): Promise<any> =>
      new Promise((resolve) => {
        const look = () => {
          const place = messages.findIndex((one) => one.type === type && (id === undefined || one.id === id));
          if (place < 0) return;
          waiting.delete(look);
          resolve(messages.splice(place, 1)[0]);
        };
        waiting.add(look);
        look();
      }),
    close: () => socket.terminate(),
  };
}
