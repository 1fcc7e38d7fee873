/*
 * Places bets and keeps the money straight. A simple game is drawn, settled and written to the
 * ledger in one call, while a hand game is kept with the account and moved on by `continueBet`
 * until it ends. Both paths check everything that can be refused before they move money. Amounts
 * are exact `Units`, and become text only in the ledger entries.
 */
import { randomUUID } from 'node:crypto';
import { Account, type AccountOptions } from './accounts.ts';
import { multiply, toNumber, toText, type Units } from './amount.ts';
import { readCurrency, readStake } from './currencies.ts';
import { type Draw, drawNumbers, secretChain } from './fair.ts';
import { type Fields, type HandGame, LOSS, type Standing, type Step } from './game.ts';
import { findGame } from './games.ts';
import { Ledger, type LedgerBet, type OpenBet } from './ledger.ts';
import { Refusal } from './refusal.ts';

/** The accounts and books of the casino, without its connections. */
export interface Casino {
  readonly accounts: readonly Account[];
  /** The site's cookie decides whose request it is. The access token counts only if nobody is signed in. */
  readonly goesByCookie: boolean;
  readonly ledger: Ledger;
  /** All chat messages, oldest first. */
  readonly chat: { readonly chatId: string; readonly user: string; readonly message: string }[];
  /** The public number of the next bet. */
  nextBetNumber: number;
}

export interface PlacedBet {
  readonly account: Account;
  /** The record of the bet. It is added to the ledger when the bet ends. */
  readonly entry: LedgerBet;
  /**
   * True while a hand waits for further steps. `change` then covers only the stakes taken, not a
   * payout.
   */
  readonly active: boolean;
  /** The change of the balance. */
  readonly change: Units;
}

export function openCasino(
  accounts: readonly AccountOptions[],
  seed: string = randomUUID(),
  goesByCookie = false,
): Casino {
  // One chain serves all accounts and then the first bet number, which lies between 100,000,000
  // and 899,999,999.
  const secret = secretChain(seed);
  return {
    accounts: accounts.map((options, place) => new Account(options, place, secret)),
    goesByCookie,
    ledger: new Ledger(),
    chat: [],
    nextBetNumber: 100_000_000 + (Number.parseInt(secret().slice(0, 8), 16) % 800_000_000),
  };
}

/** Checks, plays and books a bet. A hand stays open. `drawn` replaces the random result. */
export function placeBet(
  casino: Casino,
  account: Account,
  id: string,
  fields: Fields,
  drawn?: unknown,
): PlacedBet {
  const game = findGame(id);
  checkNames(fields, [
    ...(game.placements ? [] : ['amount']),
    'currency',
    ...(game.identified ? ['identifier'] : []),
    ...game.fields,
  ]);
  const currency = readCurrency(fields.currency);
  const choice = game.choose(fields);
  // A game with placements has several stakes, each rounded and checked by itself; other games
  // have the one `amount`.
  const placements = (game.placements?.(choice) ?? [fields.amount]).map((one) => readStake(one, currency));
  const single = placements.reduce((sum, one) => sum + one, 0n);
  const amountMultiplier = game.stakes?.(choice) ?? 1;
  // `BigInt` throws on a fraction, so `stakes` must give a whole number.
  const stake = single * BigInt(amountMultiplier);
  if ('steps' in game && !game.manyOpen && account.openBets.some(({ entry }) => entry.game === id)) {
    throw new Refusal('parallelCasinoBet', 'You can only have one active bet at a time.', 200);
  }
  account.check(currency, stake);
  // The identifier is used up only after the checks above, so a request refused by them can be
  // repeated with the same one. The nonce, taken next, is likewise not spent on refused bets.
  const identifier = game.identified ? readIdentifier(fields.identifier, account) : null;

  const draw = drawNumbers(account.seeds, account.nextNonce());
  const entry: LedgerBet = {
    id: randomUUID(),
    iid: `house:${casino.nextBetNumber++}`,
    game: id,
    user: account.name,
    currency,
    amount: toText(stake),
    amountMultiplier,
    payout: '0',
    payoutMultiplier: 0,
    identifier,
    state: {},
    at: new Date().toUTCString(),
  };

  if ('steps' in game) {
    // One value or a list of values both become a queue, which the hand uses up before it draws at
    // random.
    const decided = drawn === undefined ? [] : [drawn].flat();
    const hand = game.open(choice, chanceOf(game, draw, decided));
    const bet: OpenBet = { entry, single, stake: 0n, hand, draw, decided };
    return stand(casino, account, bet, game.show(hand));
  }
  const chance = () => game.draw(choice, draw);
  const playOut = (result: unknown) => {
    const { multiplier, ...outcome } = game.settle(choice, result, account.album(id));
    if (typeof multiplier === 'number')
      return { ...outcome, payout: multiply(stake, multiplier), payoutMultiplier: multiplier };
    // Each placement has its own multiplier: stakes of 1 and 2 with multipliers 0 and 3 pay 6, a
    // ratio of 2. A missing multiplier counts as 0.
    const payout = placements.reduce((sum, one, place) => sum + multiply(one, multiplier[place] ?? 0), 0n);
    return { ...outcome, payout, payoutMultiplier: ratio(payout, stake) };
  };
  // A given result is used as it is. Without one, or with `LOSS`, the first result comes from the
  // draw.
  let outcome = playOut(drawn === LOSS ? chance() : (drawn ?? chance()));
  while (drawn === LOSS && outcome.payout >= stake) outcome = playOut(chance());
  const { payout } = outcome;
  account.move(currency, payout - stake);
  // `outcome` holds the payout as a bigint, which `JSON.stringify` cannot write, so the text must
  // come last and replace it.
  const settled = { ...entry, ...outcome, payout: toText(payout) };
  casino.ledger.write(settled, stake, payout);
  return { account, entry: settled, active: false, change: payout - stake };
}

/** Takes the next step of an open hand. `drawn` replaces the next random results. */
export function continueBet(
  casino: Casino,
  account: Account,
  id: string,
  step: Step,
  fields: Fields,
  drawn?: unknown,
): PlacedBet {
  const game = findGame(id) as HandGame;
  checkNames(fields, [...(step.identifier === 'none' ? [] : ['identifier']), ...step.fields]);
  // Only a step that asks for its `own` identifier picks a particular hand; otherwise the first
  // open hand of the game is taken.
  const bet = account.openBets.find(
    ({ entry }) => entry.game === id && (step.identifier !== 'own' || entry.identifier === fields.identifier),
  );
  if (!bet) throw new Refusal('notFound', 'You do not have an active bet.');
  // The queue is copied because playing removes values from it. If the step is refused, the stored
  // hand keeps its full queue. New values replace what was left.
  const decided = drawn === undefined ? [...bet.decided] : [drawn].flat();
  const hand = step.play(bet.hand, fields, chanceOf(game, bet.draw, decided));
  const standing = game.show(hand);
  // Only the additional stake has to be covered: going from one stake of 5 to two checks 5 more,
  // not 10.
  account.check(bet.entry.currency, stakeOf(bet.single, standing) - bet.stake);
  if (step.identifier === 'new') readIdentifier(fields.identifier, account);
  return stand(casino, account, { ...bet, hand, decided }, standing);
}

/** Books the current state of a hand: additional stakes, and the payout if the hand has ended. */
function stand(casino: Casino, account: Account, bet: OpenBet, standing: Standing): PlacedBet {
  const { currency } = bet.entry;
  const { stakes: amountMultiplier = 1 } = standing;
  const stake = stakeOf(bet.single, standing);
  // `pays` counts in single stakes, not in the total stake, which is why the entry's multiplier is
  // divided by the number of stakes.
  const worth = multiply(bet.single, standing.pays);
  const entry: LedgerBet = {
    ...bet.entry,
    amount: toText(stake),
    amountMultiplier,
    payout: toText(worth),
    payoutMultiplier: standing.pays / amountMultiplier,
    state: standing.state,
    at: new Date().toUTCString(),
  };
  // `bet.stake` was taken earlier and is 0 for a new hand. Raising a stake of 5 to 10 changes the
  // balance by -5; if that step also ends the hand with `pays` 4, the change is 5 - 10 + 20 = 15.
  const change = bet.stake - stake + (standing.active ? 0n : worth);
  account.move(currency, change);
  // An open hand is kept with its new stake, from which the next step reckons its change.
  account.keepOpen(entry.id, standing.active ? { ...bet, entry, stake } : null);
  if (!standing.active) casino.ledger.write(entry, stake, worth);
  return { account, entry, active: standing.active, change };
}

function stakeOf(single: Units, { stakes = 1 }: Standing): Units {
  return multiply(single, stakes);
}

function ratio(payout: Units, stake: Units): number {
  return stake === 0n ? 0 : toNumber(payout) / toNumber(stake);
}

function chanceOf(game: HandGame, draw: Draw, decided: unknown[]): () => unknown {
  // Takes values from the caller's own array, so the array stored with the bet holds just those
  // not yet used.
  return () => (decided.length > 0 ? decided.shift() : game.draw(draw));
}

function checkNames(fields: Fields, known: readonly string[]): void {
  const strange = Object.keys(fields).find((field) => !known.includes(field));
  if (strange !== undefined) throw new Refusal('invalidInput', `Unknown field "${strange}".`);
}

function readIdentifier(value: unknown, account: Account): string {
  if (typeof value !== 'string' || !/^[\w-]{1,64}$/.test(value)) {
    throw new Refusal(
      'invalidIdentifier',
      'The identifier must be a text of 1 to 64 letters, digits, "_" and "-".',
    );
  }
  // This both tests and records the identifier, so it must run once per bet, and after the format
  // check.
  if (!account.remember(value)) {
    throw new Refusal('duplicateIdentifier', `A bet with the identifier ${value} has already been placed.`);
  }
  return value;
}
