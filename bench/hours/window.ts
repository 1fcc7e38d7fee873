// Runs in a JavaScript context of its own, like a page. Only the screen and the player are simulated.
// Everything around the game is the application's own code.
import { getGame } from '../../src/common/games.ts';
import { type Fields, isRecord, type Json } from '../../src/common/json.ts';
import type { GameParams, WssRelayMessage } from '../../src/common/session.ts';
import { Emitter } from '../../src/common/signal.ts';
import { findBet, NoResult, readFailure } from '../../src/window/casino/answer.ts';
import { CHECK_ADVICE } from '../../src/window/casino/check-page.ts';
import { SocketSupervisor } from '../../src/window/casino/socket-supervisor.ts';
import { WebSocketService } from '../../src/window/casino/web-socket-service.ts';
import { createBetFlow } from '../../src/window/frame/bet-flow.ts';
import { gameFrame, hearHouseBets } from '../../src/window/frame/game-frame.ts';
import { followCasinoFeeds } from '../../src/window/frame/relay.ts';
import { followRuns } from '../../src/window/frame/running.ts';
import { openWallet } from '../../src/window/frame/wallet.ts';
import type { Desk, Frame } from '../../src/window/games/kit/desk.ts';
import type { RunScreen, RunState } from '../../src/window/games/kit/loops/run-screen.ts';
import { sit } from '../../src/window/games/kit/loops/test-table.ts';
import { NO_SCRIPT } from '../../src/window/games/kit/no-script.ts';
import { publishSeedActivity, publishSeedState } from '../../src/window/seeds/publish.ts';
import { reportRounds } from '../../src/window/statistics/rounds.ts';
import type { Books } from './books.ts';
import { seatAt } from './tables.ts';

/** What the bench gives to this script. */
export interface Seat {
  /** The fields of a bet that only this game has. */
  readonly fields: object;
  readonly chance: () => number;
  /** Records what the player sees. */
  readonly books: Pick<Books, 'row' | 'lose' | 'tell'>;
  /** Finishes the hand on the casino's site, as the player must when the window doesn't know its state. */
  readonly lookAtSite: (gameId: string) => void;
}

/** What the bench can do with this window. */
export interface Player {
  /** Stops the run and starts no other. */
  leave(): void;
  state(): RunState;
  balance(): number;
}

declare global {
  var vornSeat: Seat;
  var vornPlayer: Player | undefined;
}

const LONGEST_THOUGHT_MS = 20_000;

publishSeedState();
publishSeedActivity();
reportRounds();
vornMessages.listen('originals-game-params', (params) => void openGame(params));

/** Does the home window's part: keeps the only live connection and passes its events to the game windows. */
export function openHome(params: GameParams): void {
  const { accessToken, cookieHeader, userAgent, apiUrl, userName: player } = params;
  const relay = (type: WssRelayMessage['type']) => (payload: Json) =>
    vornMessages.notify('originals-wss-event', { type, player, payload });
  new SocketSupervisor({
    createSocket: () => new WebSocketService(accessToken, cookieHeader, userAgent, apiUrl),
    onHouseBet: relay('houseBet'),
    onBalance: relay('availableBalance'),
    onGap() {},
  });
}

async function openGame(params: GameParams): Promise<void> {
  const { fields, chance, books, lookAtSite } = vornSeat;
  const { table, desk: panels, screen: plain } = sit();
  const wallet = openWallet(params);
  let isTurbo = true;
  let isLeaving = false;

  const flow = createBetFlow({
    rules: () => plain.advanced,
    isTurbo: () => isTurbo,
    script: () => undefined,
  });
  const { casinoUrl } = await vornMessages.request('get-window-settings');
  const frame = gameFrame({
    houseBets: hearHouseBets(),
    params,
    wallet,
    casinoUrl,
    flow,
    code: NO_SCRIPT,
    unloading: new Emitter(),
  });
  followRuns(params.gameId, () => {});
  followCasinoFeeds(params, {
    onHouseBet: (detail) => dispatchEvent(new CustomEvent('vorn-house-bet', { detail })),
    onBalance: (update) => wallet.applyBalanceUpdate(update),
    onGap: () => void wallet.refresh(),
  });
  await globalThis.VornSeedState?.bind(params);

  const desk: Desk = { ...panels, ...frame, send: markLost(frame.send, books) };
  const screen: RunScreen = {
    ...plain,
    say(text, tone) {
      plain.say(text, tone);
      books.tell(text);
    },
    addRow({ betId, cells }) {
      const [amount, payout] = cells.map(Number);
      books.row(params.gameId, betId, amount!, payout!);
      return { element: {} as HTMLElement, label: betId, markStop: () => {} };
    },
  };
  const engine = seatAt(params.gameId, fields, chance, screen, desk);

  /** Acts like an indecisive player: starts and stops runs, and changes the rules at random. */
  function act(): void {
    if (table.state === 'locked') lookAtSite(params.gameId);
    else if (table.state === 'paused') engine.start();
    else if (table.state === 'running') {
      if (isLeaving || chance() < 0.3) engine.stop();
      else if (chance() < 0.02) globalThis.VornSeedState?.reset().catch(() => {});
    } else if (table.state === 'idle' && !isLeaving) {
      isTurbo = chance() < 0.8;
      table.isAdvanced = chance() < 0.3;
      table.steps.loss = { action: 'increase', percent: '10' };
      table.betId = { ...table.betId, enabledAny: chance() < 0.1 };
      table.limit = [0, 0, 7, 100][Math.floor(chance() * 4)]!;
      table.amount.text = '0.01';
      engine.start();
    }
  }
  const think = () => {
    act();
    setTimeout(think, isLeaving ? 1000 : 500 + chance() * LONGEST_THOUGHT_MS);
  };
  think();

  globalThis.vornPlayer = {
    leave() {
      isLeaving = true;
    },
    state: () => table.state as RunState,
    balance() {
      const { balances } = wallet.snapshot();
      return balances.find(({ available }) => available.currency === 'usdt')?.available.amount ?? 0;
    },
  };
}

/** Adds an uncertain bet's identifier to the reason, so that `books` finds it in the player's messages. */
function markLost(send: Frame['send'], books: Seat['books']): Frame['send'] {
  let opened = '';
  // The windows of crash and slide always find out what became of a bet.
  const isFollowed = (gameId: string) => getGame(gameId)?.course === 'live';
  return async (gameId, body, verb = 'bet') => {
    if (isFollowed(gameId)) return send(gameId, body, verb);
    const { identifier, variables } = body as Fields;
    if (verb === 'bet') opened = String(isRecord(variables) ? variables.identifier : identifier);
    const bet = opened;
    const mark = (error: unknown) => {
      const { fate, needsPlayer, why } = readFailure(error);
      if (fate !== 'uncertain') return error;
      books.lose(bet, needsPlayer ? CHECK_ADVICE : bet);
      return needsPlayer ? error : new NoResult(fate, `${why} ${bet}`);
    };
    const answer = await send(gameId, body, verb).catch((error) => {
      throw mark(error);
    });
    try {
      findBet(gameId, answer);
    } catch (error) {
      const marked = mark(error);
      if (marked !== error) throw marked;
    }
    return answer;
  };
}
