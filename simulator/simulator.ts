/*
 * A casino in one process on this machine. It shares no code with the application: two copies that must agree.
 *
 *   const simulator = await startSimulator({ seed: 'same results each time' });
 *   simulator.account.token, .session, .balanceText('btc'), .setBalance('btc', 0.5)
 *   simulator.account.renewToken()                                     the old one is worth nothing from now on
 *   simulator.ledger.bets, .find(id), .totals({ currency: 'btc' })     exact decimal texts
 *   simulator.requests.at(-1)?.headers                                 what really arrived
 *
 *   simulator.fix('dice', 77.5);                                       the next roll
 *   simulator.fix('dice', LOSS, 5);                                    chance goes on until each is lost
 *   simulator.fix('hilo', [{ rank: '9', suit: 'S' }, ...]);            the next cards of a hand
 *   simulator.rounds.crash.decide(1.5, 20);                            the next rounds; slide has its own
 *   simulator.account.openBets                                         hands that wait for the player's next step
 *
 *   simulator.misbehave({ answer: 500, booked: true });                placed, and its player does not know
 *   simulator.misbehave({ on: 'UserBalances', answer: 403, times: 2 });
 *   simulator.misbehave({ houseBet: 'before', times: Infinity });      'after', 'never' or milliseconds
 *   simulator.misbehave({ answer: 'failure', booked: true });          placed, and answered with an error of its own
 *   simulator.misbehave({ standstillMs: 2000 });                       and the application with it
 *   simulator.speakOldHttp();                                          from the next connection on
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
  /** One account "player" with something of most currencies unless given. */
  readonly accounts?: readonly AccountOptions[];
  /** The same text gives the same results again. */
  readonly seed?: string;
  /** How many times as fast as at the true casino the rounds of crash and slide are; 1 unless given. */
  readonly pace?: number;
  /** The cookie of the casino's site decides whose a request is; else the key in it does. */
  readonly goesByCookie?: boolean;
  /** Keeps the certificate from one start to the next. */
  readonly folder?: string;
}

export interface Simulator {
  readonly port: number;
  /** The casino's address as the application knows it. */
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
  /** The rounds that are played for everybody: `rounds.crash.decide(1.5, 20)`, `rounds.slide.pace = 50`. */
  readonly rounds: Rounds;
  /** Matches, and everybody's bets on them: `sports.bustle(20)`, `sports.keepBetting(5, signal)`, `sports.placed`. */
  readonly sports: Bookmaker;
  /** Where the casino announces its challenges. */
  readonly channel: Channel;
  /** The latest requests, oldest first, handshakes of live sockets included. */
  readonly requests: readonly SeenRequest[];
  readonly liveConnections: number;
  /** How many live subscriptions a feed has: house bets are told to nobody else. */
  listeners(feed: Feed): number;

  /** For clients in this process: a request, or a live socket, that takes no way over the network. */
  answer(request: SeenRequest): Promise<Answer | Silence>;
  serve(peer: Peer): void;

  /** The next requests are treated as told; gives the function that ends it. */
  misbehave(misbehaviour: Misbehaviour): () => void;
  /** Decides the next results of a game in the place of chance. */
  fix(game: string, drawn: unknown, times?: number): () => void;
  /** Answers the next bets when so many have come, the last one first. */
  answerInReverse(count: number, on?: string): () => void;
  /** New connections speak HTTP/1.1 alone, as behind a program that looks into them. */
  speakOldHttp(): void;
  /** Back to good manners. */
  behave(): void;
  /** Closes the live sockets: as a lost line, or with a code. */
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
      // A request that its sender took back is no fault of the casino.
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

/** What a browser needs to find the simulator under its name and to trust its certificate, and nobody else's. */
export function browserFlags(simulator: Pick<Simulator, 'port' | 'publicKeyHash'>): string[] {
  return [
    `--host-resolver-rules=MAP *.practice.test:443 127.0.0.1:${simulator.port}`,
    `--ignore-certificate-errors-spki-list=${simulator.publicKeyHash}`,
    '--disable-features=LocalNetworkAccessChecks',
    // Or each home window would open with a warning of these very flags.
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

/** Ends one request without an answer; other requests of the same HTTP/2 connection go on. */
function cutLine(request: Incoming): void {
  if ('stream' in request) request.stream.close(constants.NGHTTP2_INTERNAL_ERROR);
  else request.socket.destroy();
}
