import { GAMES, type Game, type GameId } from '../../../../common/games.ts';
import { type Fields, fieldsOf, isRecord, own } from '../../../../common/json.ts';
import { toPublicState } from '../../../../common/scripts/catalog/exchange.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { readChoice } from '../../../../common/scripts/catalog/variables.ts';
import type { RoundAction } from '../../../../common/scripts/records.ts';
import { type PlayingCard, readCard } from '../../../games/kit/cards/card.ts';

/** The constants that scripts can use as actions, for example BLACKJACK_DOUBLE. */
export const ACTION_NAMES: Readonly<Record<string, string>> = Object.assign(
  {},
  ...GAMES.map(({ id }) => namedActions(id)),
);

function namedActions(game: GameId): Readonly<Record<string, string>> {
  const actions = Object.entries(SCRIPT_GAMES[game].actions);
  return Object.fromEntries(
    actions.flatMap(([action, { constant }]) => (constant ? [[constant, action]] : [])),
  );
}

/** Turns "10H" into a card. Other values stay as they are. */
function toCard(value: unknown): unknown {
  const parts = typeof value === 'string' ? /^(.+)(.)$/.exec(value) : null;
  return (parts && readCard({ rank: parts[1], suit: parts[2] })) ?? value;
}

const toCards = (value: unknown) => (Array.isArray(value) ? value.map(toCard) : value);

const toSide = (value: unknown) =>
  typeof value === 'string' && /^(?:h|t|heads|tails)$/i.test(value) ? value[0]!.toLowerCase() : value;

const toSides = (value: unknown) => (Array.isArray(value) ? value.map(toSide) : value);

const toHands = (value: unknown) =>
  Array.isArray(value)
    ? value.map((hand) => (isRecord(hand) && hand.cards ? { ...hand, cards: toCards(hand.cards) } : hand))
    : value;

const toRounds = (value: unknown) =>
  Array.isArray(value)
    ? value.map((round) => (isRecord(round) && round.card ? { ...round, card: toCard(round.card) } : round))
    : value;

/** Scripts read these fields in another form than the casino sends them. */
const FORMS: Readonly<Record<string, Readonly<Record<string, (value: unknown) => unknown>>>> = {
  flip: { playedRounds: toSides, flips: toSides },
  blackjack: { player: toHands, dealer: toHands },
  hilo: { startCard: toCard, rounds: toRounds },
  videopoker: { initialHand: toCards, playerHand: toCards, finalHand: toCards },
};

/**
 * Returns the state of a bet or an open hand for scripts. `state` was already converted by `toPublicState`,
 * which must not happen twice.
 */
export function readState({ id }: Game, bet: Fields): Fields {
  const state = isRecord(bet.rawState)
    ? toPublicState(id, bet.rawState)
    : isRecord(bet.state)
      ? bet.state
      : {};
  const formed = Object.entries(FORMS[id] ?? {})
    .filter(([name]) => name in state)
    .map(([name, form]) => [name, form(state[name])]);
  return { ...state, ...Object.fromEntries(formed) };
}

/** Returns a settled bet or an open hand as the callbacks of a script get it. */
export function toBetRecord(game: Game, bet: Fields): Fields {
  const { request: _, rawState: __, nonce: ___, ...rest } = bet;
  const id = bet.betId ?? bet.iid ?? null;
  const { payoutMultiplier } = bet;
  return {
    ...(typeof payoutMultiplier === 'number' && { win: payoutMultiplier > 1 }),
    ...rest,
    game: game.scriptName ?? game.id,
    gameName: game.id,
    state: readState(game, bet),
    active: bet.active === true,
    iid: id,
    betId: id,
  };
}

/** In hilo, an ace and a king have no actions with "or the same". These take their place. */
const AT_THE_EDGE: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  A: { higherEqual: 'higher', lowerEqual: 'equal' },
  K: { lowerEqual: 'lower', higherEqual: 'equal' },
};

/** Turns the result of a script's `onRound` into an action of the game. */
export function readAction(game: Game, answer: unknown, round: Fields): RoundAction {
  if (game.id === 'videopoker') return { action: 'draw', hold: findHeld(answer, dealtHand(game, round)) };
  const named = typeof answer === 'string' ? (own(ACTION_NAMES, answer) ?? answer) : answer;
  const chosen = readChoice('bot.onRound action', named, Object.values(namedActions(game.id)));
  const action = game.id === 'hilo' ? (AT_THE_EDGE[currentRank(game, round)]?.[chosen] ?? chosen) : chosen;
  const { availableActions } = round;
  if (Array.isArray(availableActions) && !availableActions.includes(action)) {
    throw new Error(`That action is not available in this hand: ${action}`);
  }
  return { action };
}

function currentRank(game: Game, round: Fields): string {
  const state = readState(game, round);
  const last: unknown = Array.isArray(state.rounds) ? state.rounds.at(-1) : undefined;
  const card = toCard(round.currentCard ?? fieldsOf(last).card ?? state.startCard);
  return isRecord(card) ? String(card.rank) : '';
}

function dealtHand(game: Game, round: Fields): readonly unknown[] {
  const state = readState(game, round);
  const hand = toCards(round.cards ?? state.initialHand ?? state.playerHand);
  return Array.isArray(hand) ? hand : [];
}

/** Returns the positions of the cards that the script wants to hold, counted from 1. */
function findHeld(answer: unknown, hand: readonly unknown[]): number[] {
  if (!Array.isArray(answer) || answer.length > 5) {
    throw new Error('Video Poker bot.onRound must return an array of original cards to hold.');
  }
  const held: number[] = [];
  for (const card of answer) {
    if (!isRecord(card)) throw new Error('Return card objects from the initial hand, not card positions.');
    const place = hand.findIndex((dealt, index) => isSameCard(dealt, card) && !held.includes(index + 1));
    if (place < 0) throw new Error('A held card is not in the initial hand, or was held twice.');
    held.push(place + 1);
  }
  return held;
}

export function isSameCard(a: unknown, b: Partial<PlayingCard> | Fields): boolean {
  return isRecord(a) && a.rank === b.rank && a.suit === b.suit;
}

export function roundArguments(game: Game, round: Fields): [bet: Fields, playerHandIndex?: number] {
  const bet = toBetRecord(game, round);
  if (game.id !== 'blackjack') return [bet];
  const index = [round.activeHandIndex, round.playerHandIndex].find(Number.isInteger);
  return [bet, Number(index ?? 0)];
}
