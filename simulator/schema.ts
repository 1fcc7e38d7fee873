/*
 * Builds the GraphQL queries and mutations of a player, and describes accounts, bets, balances and
 * chat messages as the fields that clients receive. Bets of all games go through describeBet,
 * which hands those of crash and slide over to their own description. The public form of a bet is
 * made from the private one by taking fields away and wrapping the rest. Several fields are
 * functions, so that they are worked out when a query asks for them.
 */
import { randomUUID } from 'node:crypto';
import type { Account } from './accounts.ts';
import { toNumber } from './amount.ts';
import type { Casino, PlacedBet } from './casino.ts';
import { CURRENCIES, currencyConfiguration } from './currencies.ts';
import { sealed } from './fair.ts';
import type { Fields } from './game.ts';
import { findGame, GAMES, nameInReplies } from './games.ts';
import type { Resolvers } from './graphql/execute.ts';
import type { LedgerBet } from './ledger.ts';
import { Refusal } from './refusal.ts';
import { activeBets, describeLiveBet, isLiveGame, LIVE_GAMES, roundExamples } from './rounds/describe.ts';

/** `more`: returns further fields for the data of a player. */
export function queries(
  { accounts, ledger }: Casino,
  account: Account,
  more: (account: Account) => Fields,
): Resolvers {
  return {
    user: {
      args: ['name'],
      resolve({ name }) {
        // Without a name, or with an empty one, the player asks about the own account. An unknown
        // name gives null and not an error.
        const asked = name ? accounts.find((one) => one.name === name) : account;
        if (!asked) return null;
        /** The latest first. */
        const houseBetList = ({ limit = 10, offset = 0 }: { limit?: number; offset?: number }) =>
          ledger.bets
            .filter(({ user }) => user === asked.name)
            .reverse()
            .slice(offset, offset + limit)
            .map((entry) => describeHouseBet({ account: asked, entry, active: false, change: 0n }));
        // `more` comes last, so its fields replace those of the same name.
        return { ...describeAccount(asked), houseBetList, ...more(asked) };
      },
    },
    activeSlideBets: {
      resolve: () => activeBets(account, (entry) => describeOpen(account, entry)).activeSlideBets(),
    },
    currencyConfiguration: { resolve: () => currencyConfiguration },
  };
}

export function mutations(
  account: Account,
  bet: (game: string, fields: Fields) => Fields,
  say: (chatId: string, message: string, sent: Fields) => void,
): Resolvers {
  // Makes one mutation per game from the list of games. A game without a mutation gives an empty
  // list, which flatMap drops.
  const bets = [...GAMES].flatMap(([id, { mutation, fields }]) => {
    // The common arguments are joined with the game's own, such as round and difficulty.
    const args = ['amount', 'currency', 'identifier', ...fields];
    return mutation ? [[mutation, { args, resolve: (sent: Fields) => bet(id, sent) }]] : [];
  });
  return {
    ...Object.fromEntries(bets),
    rotateSeedPair: {
      args: ['seed'],
      resolve({ seed }) {
        if (typeof seed !== 'string' || !seed || seed.length > 64) {
          throw new Refusal('invalidSeed', 'The seed must be a text of 1 to 64 characters.');
        }
        // The seeds change before the account is described, so the answer shows the account as it
        // is after the rotation.
        account.rotateSeeds(seed);
        const clientSeed = { __typename: 'CasinoSeed', seed, user: describeAccount(account) };
        return { __typename: 'RotateSeedPair', clientSeed };
      },
    },
    sendMessage: {
      args: ['chatId', 'message'],
      resolve({ chatId, message }) {
        if (typeof chatId !== 'string' || !chatId)
          throw new Refusal('invalidInput', 'There is no such chat.');
        // A message of nothing but spaces is refused, but an accepted one is passed on with its
        // spaces.
        if (typeof message !== 'string' || !message.trim())
          throw new Refusal('invalidInput', 'Say something.');
        // The message is described once, so the answer and `say` get the same id and time.
        const sent = describeMessage(account, message);
        say(chatId, message, sent);
        return sent;
      },
    },
  };
}

/**
 * The server seed appears as its hash under seedHash, not as plain text. Open bets are in two
 * places: activeCasinoBets comes from openBets, and the fields of crash and slide come from
 * liveBets.
 */
function describeAccount(account: Account): Fields {
  const { id, name, seeds, nonce, openBets } = account;
  return {
    __typename: 'User',
    id,
    name,
    preferenceHideBets: false,
    roles: [],
    balances: CURRENCIES.map((currency) => ({
      __typename: 'UserBalance',
      available: { __typename: 'Balance', amount: toNumber(account.balance(currency)), currency },
      vault: { __typename: 'Balance', amount: 0, currency },
    })),
    activeClientSeed: { __typename: 'CasinoSeed', seed: seeds.clientSeed },
    activeServerSeed: {
      __typename: 'ServerSeed',
      id: seeds.serverSeedId,
      seedHash: sealed(seeds.serverSeed),
      nonce,
    },
    activeCasinoBets: openBets.map(({ entry }) => describeOpen(account, entry)),
    ...activeBets(account, (entry) => describeOpen(account, entry)),
  };
}

/**
 * describeBet does not read `change`, so zero does no harm here.
 */
const describeOpen = (account: Account, entry: LedgerBet) =>
  describeBet({ account, entry, active: true, change: 0n });

/** Returns a bet as its player sees it, in the answer. */
export function describeBet({ account, entry, active }: PlacedBet): Fields {
  const user = { __typename: 'User', id: account.id, name: account.name, preferenceHideBets: false };
  if (isLiveGame(entry.game)) {
    // The player of a live bet has active bets, whose player has active bets again. This ends
    // because activeBets returns functions, which go one step deeper when they are called.
    return describeLiveBet(entry, { ...user, ...activeBets(account, (open) => describeOpen(account, open)) });
  }
  // The name also forms the type of the state: 'dice' gives 'CasinoGameDice'. The state is written
  // after the fields of `more`, so they cannot replace it.
  const game = nameInReplies(findGame(entry.game));
  return {
    __typename: 'CasinoBet',
    id: entry.id,
    active,
    game,
    currency: entry.currency,
    amount: Number(entry.amount),
    amountMultiplier: entry.amountMultiplier,
    payout: Number(entry.payout),
    payoutMultiplier: entry.payoutMultiplier,
    updatedAt: entry.at,
    user,
    ...entry.more,
    state: { __typename: `CasinoGame${game[0]?.toUpperCase()}${game.slice(1)}`, ...entry.state },
  };
}

/** Returns a bet as all players see it, in the feed. */
export function describeHouseBet(placed: PlacedBet): Fields {
  const { id, iid, game } = placed.entry;
  // Takes the game and the state out of the bet, since the outer object names the game itself. A
  // live bet has its state on the top level, so its gameId, cashoutAt and result remain visible.
  const { game: _, state: __, ...bet } = describeBet(placed);
  // The title comes from one of two lists, because crash and slide are kept apart from the other
  // games. The icon is the plain id of the game.
  const { title } = isLiveGame(game) ? LIVE_GAMES[game] : findGame(game);
  return {
    __typename: 'Bet',
    id,
    iid,
    game: { __typename: 'Game', name: title, icon: game },
    bet,
  };
}

/** Returns the event that tells a player about a changed balance. */
export function describeBalance({
  account,
  entry,
  change,
}: Pick<PlacedBet, 'account' | 'change'> & {
  entry: Pick<LedgerBet, 'id' | 'currency' | 'identifier'>;
}): Fields {
  // The balance is read from the account now, while `change` comes from the caller. The account
  // must therefore have been charged or paid before this call. A stake is a negative change. A bet
  // without an identifier is named by its id.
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
    user: describeAccount(account),
    createdAt: new Date().toUTCString(),
  };
}

/** Returns an example event for each feed. New subscriptions are checked against it. */
export function feedExamples(account: Account) {
  // The values are empty, but their kinds are those of a real bet: the amounts are texts that
  // become numbers. The game must be one that findGame knows, as its title is looked up.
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
  const placed: PlacedBet = { account, entry, active: false, change: 0n };
  // The examples for crash and slide reuse the entry with another game and a state of three
  // fields. Those fields must be present, because live bets show them on the top level.
  return {
    houseBets: describeHouseBet(placed),
    availableBalances: describeBalance(placed),
    chatMessages: describeMessage(account, ''),
    ...roundExamples((game) =>
      describeOpen(account, { ...entry, game, state: { gameId: '', cashoutAt: 2, result: '' } }),
    ),
  };
}
