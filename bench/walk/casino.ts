import type { SeenRequest } from '../../simulator/exchange.ts';
import type { Draw } from '../../simulator/fair.ts';
import type { Fields } from '../../simulator/game.ts';
import { ROUTES } from '../../simulator/games.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { RecentMap } from '../../src/common/recent.ts';
import type { Site } from '../../src/shell/double.ts';
import { lineTo } from './line.ts';
import type { Watch } from './watch.ts';

type PageRequest = RequestInit & {
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
};

const SHORTEST_WAY_MS = 20;

/** Returns a casino page whose `fetch` and `WebSocket` reach the practice casino without a network. */
export function moveNextDoor(simulator: Simulator, chance: Draw, watch: Watch): Site {
  const { ledger } = simulator;
  const write = ledger.write.bind(ledger);
  ledger.write = (bet, amount, payout) => {
    watch.book(bet);
    write(bet, amount, payout);
  };

  const seen = new RecentMap<unknown, true>(1000);
  /** Functions that end the requests in flight with an error. */
  const onTheirWay = new Set<(reason: Error) => void>();
  /** The number of bets in flight, by access token. */
  const bets = new Map<string | undefined, number>();

  const way = () => new Promise<void>((arrive) => setTimeout(arrive, SHORTEST_WAY_MS + chance() * 100));

  function look({ path, body }: SeenRequest): 'bet' | 'rotation' | 'other' {
    const route = ROUTES.get(path.replace('/_api/casino/', ''));
    const { operationName, variables = {}, ...fields } = JSON.parse(body || '{}') as Fields;
    if (operationName === 'RotateSeedPair') return 'rotation';
    const opens = route ? !route.step : /Bets?$/.test(String(operationName));
    const { identifier } = (route ? fields : variables) as Fields;
    if (!opens || !identifier) return 'other';
    if (seen.has(identifier)) watch.faults.push(`${identifier} was sent twice.`);
    seen.set(identifier, true);
    // Slide doesn't use the player's seed, so the seed may change during its bets.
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
    { method = 'GET', headers = {}, body, signal }: PageRequest,
  ): Promise<Response> {
    const { pathname: path, host } = new URL(url);
    const lower = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]);
    const text = body ? await new Response(body).text() : '';
    const request = { method, path, host, headers: Object.fromEntries(lower), body: text };
    const kind = look(request);
    const token = request.headers['x-access-token'];
    const open = bets.get(token) ?? 0;
    if (kind === 'rotation' && open > 0) watch.faults.push(`The seed changed below ${open} bets.`);
    if (kind === 'bet') bets.set(token, open + 1);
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
      if (kind === 'bet') bets.set(token, bets.get(token)! - 1);
    });
  }

  // The page must also use the simulated clock. On a slow machine, the real one would run ahead of it.
  const performance = { now: () => Date.now(), getEntriesByType: () => [] };
  const AbortSignal = {
    timeout(ms: number) {
      const limit = new AbortController();
      setTimeout(() => limit.abort(new Error('Too late.')), ms);
      return limit.signal;
    },
  };
  return (): ReturnType<Site> => ({
    fetch,
    WebSocket: lineTo(simulator),
    Date,
    performance,
    AbortSignal,
  });
}
