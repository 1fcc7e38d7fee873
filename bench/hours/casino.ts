import { EventEmitter } from 'node:events';
import type { SeenRequest } from '../../simulator/answers.ts';
import { continueBet } from '../../simulator/casino.ts';
import type { Draw } from '../../simulator/fair.ts';
import type { Fields, HandGame } from '../../simulator/game.ts';
import { findGame, ROUTES } from '../../simulator/games.ts';
import type { Peer } from '../../simulator/live.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { RecentMap } from '../../src/common/recent.ts';
import type { Site } from '../../src/shell/double.ts';
import type { Books } from './books.ts';

type PageRequest = RequestInit & {
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
};

const LINE_MS = 20;

/** The practice casino without a network: its page's `fetch` and `WebSocket` reach it in this process. */
export function moveNextDoor(simulator: Simulator, chance: Draw, books: Books) {
  const { casino, account } = simulator;
  const write = casino.ledger.write.bind(casino.ledger);
  casino.ledger.write = (bet, amount, payout) => {
    books.book(bet);
    write(bet, amount, payout);
  };

  const seen = new RecentMap<unknown, true>(1000);
  /** Breaks off what is on its way. */
  const onTheirWay = new Set<(reason: Error) => void>();
  let bets = 0;

  const way = () => new Promise<void>((arrive) => setTimeout(arrive, LINE_MS + chance() * 100));

  function look({ path, body }: SeenRequest): 'bet' | 'rotation' | 'other' {
    const route = ROUTES.get(path.replace('/_api/casino/', ''));
    const { operationName, variables = {}, ...fields } = JSON.parse(body || '{}') as Fields;
    if (operationName === 'RotateSeedPair') return 'rotation';
    const opens = route ? !route.step : /Bets?$/.test(String(operationName));
    const { identifier } = (route ? fields : variables) as Fields;
    if (!opens || !identifier) return 'other';
    if (seen.has(identifier)) books.faults.push(`${identifier} was sent twice.`);
    seen.set(identifier, true);
    // A round of slide draws on no player's seed.
    return operationName === 'SlideBets' ? 'other' : 'bet';
  }

  async function answer(request: SeenRequest): Promise<Response> {
    await way();
    const told = await simulator.answer(request);
    await way();
    if (told === 'nothing') return new Promise<never>(() => {});
    if (told === 'disconnected') for (const end of onTheirWay) end(new TypeError('Failed to fetch'));
    if (typeof told === 'string') throw new TypeError('Failed to fetch');
    const { body, status, headers } = told;
    return new Response(body, { status, headers: headers as Record<string, string> });
  }

  async function fetch(
    url: string,
    { method = 'GET', headers, body, signal }: PageRequest,
  ): Promise<Response> {
    const { pathname: path, host } = new URL(url);
    const lower = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]);
    const text = body ? await new Response(body).text() : '';
    const request = { method, path, host, headers: Object.fromEntries(lower), body: text };
    const kind = look(request);
    if (kind === 'rotation' && bets > 0) books.faults.push(`The seed changed below ${bets} bets.`);
    if (kind === 'bet') bets += 1;
    const answered = new Promise<Response>((resolve, reject) => {
      const end = (reason: Error) => {
        onTheirWay.delete(end);
        reject(reason);
      };
      onTheirWay.add(end);
      signal.addEventListener('abort', () => end(signal.reason));
      answer(request)
        .then(resolve, reject)
        .finally(() => onTheirWay.delete(end));
    });
    return answered.finally(() => {
      if (kind === 'bet') bets -= 1;
    });
  }

  /** A socket as the browser has it, and its other end. */
  class Line {
    onopen: (() => void) | null = null;
    onmessage: ((event: { data: string }) => void) | null = null;
    onclose: ((event: { code: number; reason: string; wasClean: boolean }) => void) | null = null;
    readonly #peer: Peer & EventEmitter;
    #isOpen = true;

    constructor(_url: string, protocol: string) {
      this.#peer = Object.assign(new EventEmitter(), {
        protocol,
        send: (data: unknown) => this.#later(() => this.onmessage?.({ data: String(data) })),
        close: (code = 1000) => this.close(code),
        terminate: () => this.close(1006),
      });
      this.#later(() => {
        simulator.serve(this.#peer);
        this.onopen?.();
      });
    }

    send(data: string): void {
      this.#later(() => this.#peer.emit('message', data));
    }

    close(code = 1000, reason = ''): void {
      if (!this.#isOpen) return;
      this.#isOpen = false;
      this.#peer.emit('close');
      setTimeout(() => this.onclose?.({ code, reason, wasClean: code !== 1006 }), LINE_MS);
    }

    #later(act: () => void): void {
      setTimeout(() => this.#isOpen && act(), LINE_MS);
    }
  }

  /** The player finishes on the site what his window has lost sight of. */
  function finishByHand(id: string): void {
    const open = account.openBets.filter(({ entry }) => entry.game === id);
    for (const { entry } of open) {
      const { steps } = findGame(id) as HandGame;
      const [path, step] = Object.entries(steps)[0]!;
      const moves = MOVES[path]!;
      for (let turn = 0; account.openBets.some((bet) => bet.entry.id === entry.id); turn++) {
        try {
          const identifier = step.identifier === 'none' ? {} : { identifier: `site-${entry.id}-${turn}` };
          continueBet(casino, account, id, step, { ...moves[turn % moves.length], ...identifier });
        } catch {
          // Not a move for this hand as it stands.
        }
      }
    }
  }

  const site: Site = () => ({ fetch, WebSocket: Line });
  return { site, finishByHand };
}

const MOVES: Readonly<Record<string, readonly Fields[]>> = {
  'hilo/next': [{ guess: 'higher' }, { guess: 'lower' }],
  'blackjack/next': [{ action: 'noInsurance' }, { action: 'stand' }],
};
