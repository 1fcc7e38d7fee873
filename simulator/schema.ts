import { randomUUID } from 'node:crypto';
import type { Account } from './accounts.ts';
import { toNumber } from './amount.ts';
import type { Casino, PlacedBet } from './casino.ts';

import { currencyConfiguration } from './currencies.ts';
import type { Fields } from './games/game.ts';
import { GAMES, type GameName } from './games/index.ts';
import type { Resolvers } from './graphql/execute.ts';
import type { LedgerBet } from './ledger.ts';
import { Refusal } from './refusal.ts';

export const GAME_NAMES = Object.keys(GAMES) as GameName[];

export function queries({ accounts }: Casino, account: Account): Resolvers {
  return {
    user: {
      args: ['name'],
      resolve: ({ name }) =>
        name ? (accounts.find((one) => one.name === name)?.describe() ?? null) : account.describe(),
    },
    currencyConfiguration: { resolve: () => currencyConfiguration },
  };
}

export function mutations(
  account: Account,
  bet: (game: GameName, fields: Fields) => Fields,
  say: (chatId: string, message: Fields) => void,
): Resolvers {
  const bets = GAME_NAMES.flatMap((name) => {
    const { mutation, fields } = GAMES[name];
    const args = ['amount', 'currency', 'identifier', ...fields];
    return mutation ? [[mutation, { args, resolve: (sent: Fields) => bet(name, sent) }]] : [];
  });
  return {
    ...Object.fromEntries(bets),
    rotateSeedPair: {
      args: ['seed'],
      resolve({ seed }) {
        if (typeof seed !== 'string' || !seed || seed.length > 64) {
          throw new Refusal('invalidSeed', 'The seed must be a text of 1 to 64 characters.');
        }
        account.rotateSeeds(seed);
        const clientSeed = { __typename: 'CasinoSeed', seed, user: account.describe() };
        return { __typename: 'RotateSeedPair', clientSeed };
      },
    },
    sendMessage: {
      args: ['chatId', 'message'],
      resolve({ chatId, message }) {
        if (typeof chatId !== 'string' || !chatId)
          throw new Refusal('invalidInput', 'There is no such chat.');
        if (typeof message !== 'string' || !message.trim())
          throw new Refusal('invalidInput', 'Say something.');
        const sent = describeMessage(account, message);
        say(chatId, sent);
        return sent;
      },
    },
  };
}

/** A bet as the reply to its player holds it. */
export function describeBet({ account, entry }: PlacedBet): Fields {
  return {
    __typename: 'CasinoBet',
    id: entry.id,
    active: false,
    game: entry.game,
    currency: entry.currency,
    amount: Number(entry.amount),
    amountMultiplier: entry.amountMultiplier,
    payout: Number(entry.payout),
    payoutMultiplier: entry.payoutMultiplier,
    updatedAt: entry.at,
    user: { __typename: 'User', id: account.id, name: account.name, preferenceHideBets: false },
    state: { __typename: `CasinoGame${GAMES[entry.game].title}`, ...entry.state },
  };
}

/** The bet as the feed shows it to everybody. */
export function describeHouseBet(placed: PlacedBet): Fields {
  const { id, iid, game } = placed.entry;
  const { game: _, state: __, ...bet } = describeBet(placed);
  return {
    __typename: 'Bet',
    id,
    iid,
    game: { __typename: 'Game', name: GAMES[game].title, icon: game },
    bet,
  };
}

/** What a player hears of a changed balance. */
export function describeBalance({ account, entry, change }: PlacedBet): Fields {
  const { currency, identifier, id } = entry;
  return {
    __typename: 'AvailableBalances',
    amount: toNumber(change),
    identifier: identifier ?? id,
    balance: { __typename: 'Balance', amount: toNumber(account.balance(currency)), currency },
  };
}

function describeMessage(account: Account, message: string): Fields {
  return {
    __typename: 'ChatMessage',
    id: randomUUID(),
    data: { __typename: 'ChatMessageDataText', message },
    user: account.describe(),
    createdAt: new Date().toUTCString(),
  };
}

/** One event of each feed, against which a subscription is checked before the first true event. */
export function feedExamples(account: Account) {
  const entry: LedgerBet = {
    id: '',
    iid: '',
    game: 'dice',
    user: account.name,
    currency: 'btc',
    amount: '0',
    amountMultiplier: 1,
    payout: '0',
    payoutMultiplier: 0,
    identifier: null,
    state: {},
    at: '',
  };
  const placed: PlacedBet = { account, entry, change: 0n };
  return {
    houseBets: describeHouseBet(placed),
    availableBalances: describeBalance(placed),
    chatMessages: describeMessage(account, ''),
  };
}
