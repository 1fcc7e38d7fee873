import { goesOn, readBetRequest, readBody } from '../../../common/bet-request.ts';
import type { ChallengeGameId } from '../../../common/challenges/rule.ts';
import { getGame } from '../../../common/games.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { isParallelBetRefusal, isRefused } from '../../../common/refusals.ts';
import {
  findResponse,
  hasSpinsLeft,
  isBetId,
  normalizeCurrency,
  parseAmount,
} from '../../../common/replies.ts';
import type {
  ReplyObservation,
  RequestFailureInfo,
  RequestHooks,
  StakeRequestInit,
} from '../../casino/request-hooks.ts';

/** What a bet request is about to stake, in the bet currency. */
export interface RequestedStake {
  readonly amount: number;
  readonly currency: string;
}

export interface GateOptions {
  readonly game: ChallengeGameId;
  /** Why this bet may not be placed; null: it may. Asked twice, the second time just before it leaves. */
  readonly objection: (stake: RequestedStake) => string | null;
  /** A bet was held back, or the casino has refused it: nothing was placed. */
  readonly onRefused: (reason: string) => void;
  /** Nobody can tell what became of a bet. */
  readonly onDoubt: (reason: string) => void;
  readonly onSettled: (bet: Fields) => void;
  /** A request has come to its end. */
  readonly onEnd: () => void;
}

export interface Gate {
  readonly hooks: NonNullable<RequestHooks['VornChallengesGame']>;
  /** Requests without an answer, and bets that are still open. */
  readonly unsettled: number;
  /** Bets that are or may be placed, and of which nobody knows yet how they end. */
  readonly openBets: number;
  /** Bets that were still open have ended elsewhere, and nobody here sees how. */
  forgetOpen(): void;
}

interface Ticket {
  /** Null: the request goes on with an open bet. */
  readonly stake: RequestedStake | null;
  readonly isAllowed: boolean;
}

/** Stands in the road of every casino request of the window, and knows how each bet of the run has ended. */
export function createGate(options: GateOptions): Gate {
  const { game, objection, onRefused, onDoubt, onSettled, onEnd } = options;
  const pending = new Set<Ticket>();
  const open = new Set<string>();

  function beforeRequest(apiUrl: string, init: StakeRequestInit): Ticket | null {
    const request = readBetRequest({ apiUrl, options: init });
    if (request?.game.id !== game) return null;
    const stake = goesOn(request) ? null : readStake(request.variables);
    const reason = stake && objection(stake);
    const ticket = { stake, isAllowed: !reason };
    pending.add(ticket);
    if (reason) onRefused(reason);
    return ticket;
  }

  /** Once for each ticket, whatever else is told of it. */
  function end(token: unknown, settle: (ticket: Ticket) => void): void {
    const ticket = [...pending].find((one) => one === token);
    if (!ticket) return;
    pending.delete(ticket);
    if (ticket.isAllowed) settle(ticket);
    onEnd();
  }

  function read(ticket: Ticket, reply: unknown, info: ReplyObservation): void {
    const bet = findResponse(reply, { game, ...info })?.bet;
    if (!bet || !isBetId(bet.id)) {
      // The casino only asks to wait for the bet before this one.
      if (isParallelBetRefusal(reply)) return;
      if (isRefused(reply, info.status)) return onRefused('request-rejected');
      return onDoubt('outcome-unconfirmed');
    }
    if (ticket.stake && !isSame(ticket.stake, bet)) return onDoubt('bet-mismatch');
    if (bet.active === true || hasSpinsLeft(bet)) {
      open.add(bet.id);
    } else {
      open.delete(bet.id);
      onSettled(bet);
    }
  }

  return {
    get unsettled() {
      return pending.size + open.size;
    },
    get openBets() {
      return open.size + [...pending].filter(({ stake, isAllowed }) => stake && isAllowed).length;
    },
    forgetOpen() {
      open.clear();
      onEnd();
    },
    hooks: {
      beforeRequest,
      isSubmissionAllowed(token) {
        const ticket = [...pending].find((one) => one === token);
        if (!ticket) return token === null;
        return ticket.isAllowed && (!ticket.stake || objection(ticket.stake) === null);
      },
      observe: (token, body, info) => end(token, (ticket) => read(ticket, readBody(body), info)),
      onFailure: (token: unknown, _error: unknown, info?: RequestFailureInfo) =>
        end(token, () => {
          if (info?.sent !== false) onDoubt('outcome-unconfirmed');
        }),
    },
  };

  /** One amount, or the sum of the chips on a table. */
  function readStake(variables: Fields): RequestedStake {
    const chips = Object.values(variables).flatMap((value) => (Array.isArray(value) ? value : []));
    const fields = getGame(game)?.id === 'baccarat' ? ['player', 'banker', 'tie'] : [];
    const amounts =
      variables.amount === undefined
        ? [
            ...chips.map((chip) => (isRecord(chip) ? chip.amount : 0)),
            ...fields.map((name) => variables[name] ?? 0),
          ]
        : [variables.amount];
    return {
      amount: amounts.reduce<number>((sum, amount) => sum + parseAmount(amount), 0),
      currency: normalizeCurrency(variables.currency),
    };
  }
}

function isSame({ amount, currency }: RequestedStake, bet: Fields): boolean {
  const placed = parseAmount(bet.amount);
  // The casino may cut what lies behind the currency's last decimal.
  return (
    normalizeCurrency(bet.currency) === currency && Math.abs(placed - amount) <= Math.max(1e-8, amount * 1e-6)
  );
}
