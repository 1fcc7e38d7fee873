import { randomUUID } from 'node:crypto';
import { Account, type AccountOptions } from './accounts.ts';
import { multiply, timesNumber, toText, type Units } from './amount.ts';
import { readCurrency, readStake } from './currencies.ts';
import { drawNumbers, secretChain } from './fair.ts';
import type { Fields, Game } from './games/game.ts';
import { GAMES, type GameName } from './games/index.ts';
import { Ledger, type LedgerBet } from './ledger.ts';
import { Refusal } from './refusal.ts';

/** The casino's books and rules; it knows nothing of connections. */
export interface Casino {
  readonly accounts: readonly Account[];
  readonly ledger: Ledger;
  /** The public number that the next bet gets. */
  nextBetNumber: number;
}

export interface PlacedBet {
  readonly account: Account;
  readonly entry: LedgerBet;
  /** By how much the balance has changed. */
  readonly change: Units;
}

export function openCasino(accounts: readonly AccountOptions[], seed: string = randomUUID()): Casino {
  const secret = secretChain(seed);
  return {
    accounts: accounts.map((options, place) => new Account(options, place, secret)),
    ledger: new Ledger(),
    nextBetNumber: 100_000_000 + (Number.parseInt(secret().slice(0, 8), 16) % 800_000_000),
  };
}

/** Checks a bet, plays it and books it. `drawn` takes the place of chance. */
export function placeBet(
  casino: Casino,
  account: Account,
  name: GameName,
  fields: Fields,
  drawn?: unknown,
): PlacedBet {
  const game: Game = GAMES[name];
  const known = ['amount', 'currency', ...(game.identified ? ['identifier'] : []), ...game.fields];
  const strange = Object.keys(fields).find((field) => !known.includes(field));
  if (strange !== undefined) throw new Refusal('invalidInput', `Unknown field "${strange}".`);
  const currency = readCurrency(fields.currency);
  const single = readStake(fields.amount, currency);
  const choice = game.choose(fields);
  const amountMultiplier = game.stakes?.(choice) ?? 1;
  const stake = single * BigInt(amountMultiplier);
  if (stake > account.balance(currency)) {
    throw new Refusal('insufficientBalance', 'You do not have enough balance to do that.');
  }
  const identifier = game.identified ? readIdentifier(fields.identifier, account) : null;

  const chance = drawNumbers(account.seeds, account.nextNonce());
  const { multiplier, state } = game.settle(choice, drawn ?? game.draw(choice, chance));
  const payout = multiply(stake, multiplier);
  account.move(currency, stake, payout);

  const entry: LedgerBet = {
    id: randomUUID(),
    iid: `house:${casino.nextBetNumber++}`,
    game: name,
    user: account.name,
    currency,
    amount: toText(stake),
    amountMultiplier,
    payout: toText(payout),
    payoutMultiplier: timesNumber(multiplier),
    identifier,
    state,
    at: new Date().toUTCString(),
  };
  casino.ledger.write(entry, stake, payout);
  return { account, entry, change: payout - stake };
}

function readIdentifier(value: unknown, account: Account): string {
  if (typeof value !== 'string' || !/^[\w-]{1,64}$/.test(value)) {
    throw new Refusal(
      'invalidIdentifier',
      'The identifier must be a text of 1 to 64 letters, digits, "_" and "-".',
    );
  }
  if (!account.remember(value)) {
    throw new Refusal('duplicateIdentifier', `A bet with the identifier ${value} has already been placed.`);
  }
  return value;
}
