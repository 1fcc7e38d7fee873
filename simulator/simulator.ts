/*
 * A practice casino that runs on this machine. It shares no code with the application: if one of them has a
 * mistake, their results differ.
 *
 *   const simulator = await startSimulator({ seed: 'same results each time' });
 *   simulator.account.token, .session, .balanceText('btc'), .setBalance('btc', 0.5)
 *   simulator.account.renewToken()                                     the old one stops working
 *   simulator.ledger.bets, .find(id), .totals({ currency: 'btc' })     exact decimal texts
 *   simulator.requests.at(-1)?.headers                                 what the casino has received
 *
 *   simulator.fix('dice', 77.5);                                       the next roll
 *   simulator.fix('dice', LOSS, 5);                                    the next five bets are lost
 *   simulator.fix('hilo', [{ rank: '9', suit: 'S' }, ...]);            the next cards of a hand
 *   simulator.rounds.crash.decide(1.5, 20);                            the next rounds, also for rounds.slide
 *   simulator.account.openBets                                         hands that wait for the next step
 *
 *   simulator.misbehave({ answer: 500, booked: true });                placed, but the answer is an error
 *   simulator.misbehave({ on: 'UserBalances', answer: 403, times: 2 });
 *   simulator.misbehave({ houseBet: 'before', times: Infinity });      'after', 'never' or milliseconds
 *   simulator.misbehave({ answer: 'failure', booked: true });          placed, but the answer is a JSON error
 *   simulator.misbehave({ standstillMs: 2000 });                       blocks the whole process
 *   simulator.speakOldHttp();                                          HTTP/1.1 for new connections
 *   simulator.answerInReverse(3);  simulator.dropSockets();  simulator.behave();
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { constants, createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from 'node:http2';
import type { AddressInfo, Socket } from 'node:net';
import type { Account, AccountOptions } from './accounts.ts';
import { answerRequest } from './answers.ts';
import { type Casino, openCasino } from './casino.ts';
import { readCertificate } from './certificate.ts';
import { type Channel, openChannel } from './channel.ts';
import type { Answer, SeenRequest, Silence } from './exchange.ts';
import type { Ledger } from './ledger.ts';
import { createLiveSocket, type Feed, type Peer } from './live.ts';
import { createMoods, type Misbehaviour, reverseOrder } from './misbehaviour.ts';
import { openRounds, type Rounds } from './rounds/rounds.ts';
import { feedExamples } from './schema.ts';
import { Bookmaker } from './sports/bookmaker.ts';
import { CERTIFIED_HOSTS, HOST, trustedFolder } from './trust.ts';

export interface SimulatorOptions {
  readonly port?: number;
  /** Without it: one account "player" with money in several currencies. */
  readonly accounts?: readonly AccountOptions[];
  /** The same text gives the same results again. */
  readonly seed?: string;
  /** The speed of the rounds of crash and slide. 1, or without it: as fast as at the real casino. */
  readonly pace?: number;
  /** The site's cookie decides whose request it is, and not the access token. */
  readonly goesByCookie?: boolean;
  /** The certificate is kept in this folder for the next start. */
  readonly folder?: string;
}

export interface Simulator {
  readonly port: number;
  /** The address for the application. `browserFlags` leads it to this machine. */
  readonly url: string;
  readonly host: string;
  /** The certificate as PEM text, for clients outside a browser. */
  readonly certificate: string;
  readonly publicKeyHash: string;
  /** The first account. */
  readonly account: Account;
  readonly accounts: readonly Account[];
  readonly ledger: Ledger;
  readonly casino: Casino;
  /** The rounds of crash and slide: `rounds.crash.decide(1.5, 20)`, `rounds.slide.pace = 50`. */
  readonly rounds: Rounds;
  /** Matches, and the bets on them: `sports.bustle(20)`, `sports.keepBetting(5, signal)`, `sports.placed`. */
  readonly sports: Bookmaker;
  /** The channel in which the casino announces its challenges. */
  readonly channel: Channel;
  /** The latest requests, oldest first. They include the handshakes of live sockets. */
  readonly requests: readonly SeenRequest[];
  readonly liveConnections: number;
  /** The number of subscriptions to a feed, of all accounts or one. A new one gets no earlier events. */
  listeners(feed: Feed, of?: Account): number;

  /** `answer` and `serve` are for clients in this process. They work without the network. */
  answer(request: SeenRequest): Promise<Answer | Silence>;
  serve(peer: Peer): void;

  /** Makes the casino treat the next requests wrongly. Returns a function that ends this. */
  misbehave(misbehaviour: Misbehaviour): () => void;
  /** Sets the next results of a game. Returns a function that ends this. */
  fix(game: string, drawn: unknown, times?: number): () => void;
  /** Holds the next `count` bets back, then answers the last one first. */
  answerInReverse(count: number, on?: string): () => void;
  /** New connections use only HTTP/1.1, as behind a proxy that reads the traffic. */
  speakOldHttp(): void;
  /** Ends all misbehaviour, and allows HTTP/2 again. */
  behave(): void;
  /** Closes all live sockets with this code. Without a code, they break off like a lost connection. */
  dropSockets(code?: number): void;
  stop(): Promise<void>;
}

const SEEN_REQUESTS = 500;

export async function startSimulator(options: SimulatorOptions = {}): Promise<Simulator> {
  const certificate = readCertificate(CERTIFIED_HOSTS, options.folder ?? trustedFolder());
  const casino = openCasino(options.accounts ?? [{}], options.seed, options.goesByCookie);
  const moods = createMoods();
  const account = casino.accounts[0] as Account;
  const live = createLiveSocket((token) => casino.accounts.find((one) => one.token === token), {
    ...feedExamples(account),
    allSportBets: Bookmaker.examples(account),
  });
  const rounds = openRounds(casino, live, options.pace ?? 1);
  const sports = new Bookmaker(live, options.seed ?? randomUUID());
  const desk = { casino, moods, live, rounds, sports };
  const channel = openChannel();
  const requests: SeenRequest[] = [];
  const sockets = new Set<Socket>();

  const remember = (request: SeenRequest) => {
    requests.push(request);
    if (requests.length > SEEN_REQUESTS) requests.shift();
  };

  let newest = 'h2';
  const server = createSecureServer({
    key: certificate.key,
    cert: certificate.cert,
    allowHTTP1: true,
    ALPNCallback: ({ protocols }) => (protocols.includes(newest) ? newest : 'http/1.1'),
  });
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  server.on('request', async (request, response) => {
    try {
      const seen = { ...describeRequest(request), body: await readBody(request) };
      remember(seen);
      if (channel.answer(seen.path, response)) return;
      const answer = await answerRequest(desk, seen);
      if (answer === 'cut') cutLine(request);
      else if (answer === 'disconnected') disconnect(request);
      else if (answer !== 'nothing') send(response, answer);
    } catch (error) {
      // A request that the client has cancelled is no error.
      if (!request.aborted && !request.destroyed) console.error(error);
      cutLine(request);
    }
  });
  server.on('upgrade', (request: IncomingMessage, socket: Socket, head: Buffer) => {
    remember({ ...describeRequest(request), body: '' });
    if (request.url !== '/_api/websockets') return socket.end('HTTP/1.1 404 Not Found\r\n\r\n');
    live.accept(request, socket, head);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });

  const { port } = server.address() as AddressInfo;
  return {
    port,
    url: `https://${HOST}`,
    host: HOST,
    certificate: certificate.cert,
    publicKeyHash: certificate.publicKeyHash,
    account,
    accounts: casino.accounts,
    ledger: casino.ledger,
    casino,
    rounds,
    sports,
    channel,
    requests,
    get liveConnections() {
      return live.connections;
    },
    listeners: live.listeners,
    answer: (request) => answerRequest(desk, request),
    serve: live.serve,
    misbehave: moods.add,
    fix: (game, drawn, times = 1) => moods.add({ on: game, drawn, times }),
    answerInReverse: (count, on) => moods.add({ on, times: count, wait: reverseOrder(count) }),
    speakOldHttp() {
      newest = 'http/1.1';
    },
    behave() {
      newest = 'h2';
      moods.clear();
    },
    dropSockets: live.drop,
    stop: () =>
      new Promise((resolve) => {
        rounds.stop();
        channel.close();
        server.close(() => resolve());
        live.drop();
        for (const socket of sockets) socket.destroy();
      }),
  };
}

/** Returns the flags with which a browser finds the simulator by its name and trusts its certificate. */
export function browserFlags(simulator: Pick<Simulator, 'port' | 'publicKeyHash'>): string[] {
  return [
    `--host-resolver-rules=MAP *.practice.test:443 127.0.0.1:${simulator.port}`,
    `--ignore-certificate-errors-spki-list=${simulator.publicKeyHash}`,
    '--disable-features=LocalNetworkAccessChecks',
    // Without this flag, each home window would show a warning about the other flags.
    '--test-type',
  ];
}

type Incoming = IncomingMessage | Http2ServerRequest;

function describeRequest({ headers, method = '', url = '' }: Incoming): Omit<SeenRequest, 'body'> {
  const plain = Object.fromEntries(
    Object.entries(headers).map(([name, value]) => [
      name,
      Array.isArray(value) ? value.join('; ') : `${value}`,
    ]),
  );
  return {
    method,
    path: url.split('?')[0] ?? '',
    host: plain[':authority'] ?? plain.host ?? '',
    headers: plain,
  };
}

async function readBody(request: Incoming): Promise<string> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return Buffer.concat(parts).toString();
}

function send(response: Http2ServerResponse, { status, headers, body }: Answer): void {
  if (response.stream?.destroyed || response.socket?.destroyed) return;
  response.writeHead(status, headers);
  response.end(body);
}

function disconnect(request: Incoming): void {
  if ('stream' in request) request.stream.session?.destroy();
  else request.socket.destroy();
}

/** Ends a request without an answer. Other requests of the same HTTP/2 connection go on. */
function cutLine(request: Incoming): void {
  if ('stream' in request) request.stream.close(constants.NGHTTP2_INTERNAL_ERROR);
  else request.socket.destroy();
}
