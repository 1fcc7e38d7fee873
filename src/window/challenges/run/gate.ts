import { goesOn, readBetRequest, readBody } from '../../../common/bet-request.ts';
import type { EndReason } from '../../../common/challenges/ends.ts';
import type { ChallengeGameId } from '../../../common/challenges/rule.ts';
import { HttpError } from '../../../common/fate.ts';
import { getGame } from '../../../common/games.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { asksToSlowDown, isParallelBetRefusal, isRefused } from '../../../common/refusals.ts';
import {
  findResponse,
  hasSpinsLeft,
  isBetId,
  normalizeCurrency,
  parseAmount,
} from '../../../common/replies.ts';
import { explain, reasonOf } from '../../casino/answer.ts';
import type {
  ReplyObservation,
  RequestFailureInfo,
  RequestHooks,
  StakeRequestInit,
} from '../../casino/request-hooks.ts';
import type { Money } from '../../wallet/balances.ts';

export interface GateOptions {
  readonly game: ChallengeGameId;
  /** Returns why a bet may not be placed, or null. Called twice, the second time just before it is sent. */
  readonly whyNotBet: (stake: Money) => EndReason | null;
  /**
   * Called with each stake when its bet is about to be sent, as a negative amount, and with all money that
   * comes back: the payout, or the stake of a bet that was not placed. So an uncertain bet counts as lost.
   */
  readonly onMoney: (money: Money) => void;
  /**
   * Called when a bet was held back or refused by the casino. Nothing was placed. `why`: the reason for the
   * player.
   */
  readonly onRefused: (reason: EndReason, why?: string) => void;
  /** Called when a bet is uncertain, or when the casino has placed another bet than requested. */
  readonly onDoubt: (reason: EndReason) => void;
  readonly onSettled: (bet: Fields) => void;
  /** Called when a request has ended, whatever its result. */
  readonly onEnd: () => void;
}

export interface Gate {
  readonly hooks: NonNullable<RequestHooks['VornChallengesGame']>;
  /** The number of requests in flight and of open bets. */
  readonly unsettled: number;
  /** The number of bets that are open or in flight. */
  readonly openBets: number;
  /** Called when the open bets have ended elsewhere, for example on the casino's site. */
  forgetOpen(): void;
}

interface Ticket {
  /** Null: the request is a step of an open hand. */
  readonly stake: Money | null;
  readonly isAllowed: boolean;
}

/** Checks each casino request of the window before it is sent, and follows each bet of the run to its end. */
export function createGate(options: GateOptions): Gate {
  const { game, whyNotBet, onMoney, onRefused, onDoubt, onSettled, onEnd } = options;
  const pending = new Set<Ticket>();
  /** What the casino has said about each open bet. */
  const open = new Map<string, Fields>();

  function beforeRequest(apiUrl: string, init: StakeRequestInit): Ticket | null {
    const request = readBetRequest({ apiUrl, options: init });
    if (request?.game.id !== game) return null;
    const stake = goesOn(request) ? null : readStake(request.variables);
    const reason = stake && whyNotBet(stake);
    const ticket = { stake, isAllowed: !reason };
    pending.add(ticket);
    if (reason) onRefused(reason);
    else if (stake) onMoney({ ...stake, amount: -stake.amount });
    return ticket;
  }

  /** Ends a request. Later reports about the same ticket are ignored. */
  function end(token: unknown, settle: (ticket: Ticket) => void): void {
    const ticket = [...pending].find((one) => one === token);
    if (!ticket) return;
    pending.delete(ticket);
    if (ticket.isAllowed) settle(ticket);
    onEnd();
  }

  function read(ticket: Ticket, text: string, info: ReplyObservation): void {
    const reply = readBody(text);
    const bet = findResponse(reply, { game, ...info })?.bet;
    if (!bet || !isBetId(bet.id)) {
      // The casino only asks to wait a moment, and the game does so.
      if (isParallelBetRefusal(reply) || asksToSlowDown(reply, info.status)) return giveBack(ticket);
      if (isRefused(reply, info.status)) {
        giveBack(ticket);
        const why = reasonOf(reply) || explain(new HttpError(info.status, text));
        return onRefused('request-rejected', why);
      }
      return onDoubt('outcome-unconfirmed');
    }
    if (ticket.stake && !isSame(ticket.stake, bet)) return onDoubt('bet-mismatch');
    const known = open.get(bet.id);
    if (bet.active === true || hasSpinsLeft(bet)) {
      open.set(bet.id, { ...known, ...bet });
    } else {
      open.delete(bet.id);
      // The last answer of a hand may leave out its stake and cards, and after a loss also the payout.
      const whole: Fields = { ...known, payout: 0, ...bet };
      onMoney({ amount: parseAmount(whole.payout), currency: normalizeCurrency(whole.currency) });
      onSettled(whole);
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
        return ticket.isAllowed && (!ticket.stake || whyNotBet(ticket.stake) === null);
      },
      observe: (token, body, info) => end(token, (ticket) => read(ticket, body, info)),
      onFailure: (token: unknown, _error: unknown, info?: RequestFailureInfo) =>
        end(token, (ticket) => {
          if (info?.sent === false) giveBack(ticket);
          else onDoubt('outcome-unconfirmed');
        }),
    },
  };

  function giveBack({ stake }: Ticket): void {
    if (stake) onMoney(stake);
  }

  /** Returns the amount of the request, or the sum of its chips. */
  function readStake(variables: Fields): Money {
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

function isSame({ amount, currency }: Money, bet: Fields): boolean {
  const placed = parseAmount(bet.amount);
  // The casino may round the amount down to the currency's last decimal place.
  return (
    normalizeCurrency(bet.currency) === currency && Math.abs(placed - amount) <= Math.max(1e-8, amount * 1e-6)
  );
}
