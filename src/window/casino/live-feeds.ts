import type { GraphqlSubscription } from '../../common/graphql-ws.ts';
import { type Fields, fieldsOf, isRecord, recordsOf, textOf } from '../../common/json.ts';

/** A bet in the casino's live feed. The feed has its public number; the answer to the bet doesn't. */
export type HouseBetDetail = {
  readonly betId: string;
  /** For example "house:123456". */
  readonly internalId: string;
  readonly betIdNumber: string;
  readonly gameName: string;
  readonly gameIcon: string;
  readonly amount: number;
  readonly payoutMultiplier: number;
  readonly payout: number;
  readonly currency: string;
  readonly active: boolean;
  /** The casino's word for the end of a crash or slide bet. It is "pending" during the round. */
  readonly result: string;
  readonly updatedAt: string;
  readonly userName: string;
};

export type AvailableBalanceUpdate = {
  /** The change of the balance. */
  readonly amount: number;
  readonly identifier: string;
  readonly balanceAmount: number;
  readonly currency: string;
};

export type TextMessageUpdate = {
  readonly userName: string;
  readonly message: string;
  readonly roles: readonly { readonly name: string; readonly message: string }[];
};

export type RainMessageUpdate = {
  readonly giverName: string;
  readonly currency: string;
  readonly amount: number;
  readonly userCount: number;
  readonly individualAmount: number;
  readonly receiverNames: readonly string[];
};

const USER = 'user { id name preferenceHideBets __typename }';
const BET = `id amount currency payout payoutMultiplier updatedAt ${USER} __typename`;

// The results of crash and slide differ in type. Under one name, the casino would refuse the request.
const HOUSE_BETS = `subscription HouseBets {
  houseBets {
    ...RealtimeHouseBet
    __typename
  }
}

fragment RealtimeHouseBet on Bet {
  id
  iid
  game { name icon __typename }
  bet {
    __typename
    ... on CasinoBet { ${BET} active amountMultiplier }
    ... on EvolutionBet { id amount currency createdAt payout payoutMultiplier ${USER} __typename }
    ... on MultiplayerCrashBet { ${BET} result }
    ... on MultiplayerSlideBet { ${BET} slideResult: result createdAt }
    ... on SoftswissBet { ${BET} }
    ... on ThirdPartyBet { ${BET} createdAt }
  }
}`;

const AVAILABLE_BALANCES = `subscription AvailableBalances {
  availableBalances {
    amount
    identifier
    balance { amount currency }
  }
}`;

export const FEEDS = {
  houseBets: { query: HOUSE_BETS },
  availableBalances: { query: AVAILABLE_BALANCES },
} as const satisfies Record<string, GraphqlSubscription>;

export type Feed = keyof typeof FEEDS;

export function readHouseBet(entry: unknown): HouseBetDetail | null {
  if (!isRecord(entry) || !isRecord(entry.bet)) return null;
  const { bet } = entry;
  const game = fieldsOf(entry.game);
  const internalId = textOf(entry.iid);
  return {
    betId: textOf(entry.id),
    internalId,
    betIdNumber: internalId.split(':')[1] ?? '',
    gameName: textOf(game.name) || 'unknown',
    gameIcon: textOf(game.icon),
    amount: number(bet.amount),
    payoutMultiplier: number(bet.payoutMultiplier),
    payout: number(bet.payout),
    currency: textOf(bet.currency).toLowerCase(),
    active: bet.active === true,
    result: textOf(bet.result ?? bet.slideResult),
    updatedAt: textOf(bet.updatedAt),
    userName: textOf(fieldsOf(bet.user).name) || 'Hidden',
  };
}

export function readAvailableBalance(entry: unknown): AvailableBalanceUpdate | null {
  if (!isRecord(entry)) return null;
  const balance = fieldsOf(entry.balance);
  return {
    amount: number(entry.amount),
    identifier: textOf(entry.identifier),
    balanceAmount: number(balance.amount),
    currency: textOf(balance.currency).toLowerCase(),
  };
}

const TEXT_MESSAGES: readonly unknown[] = ['ChatMessageDataText', 'ChatMessageDataBot'];

export function readTextMessage({ data, user }: Fields): TextMessageUpdate | null {
  if (!isRecord(data) || !TEXT_MESSAGES.includes(data.__typename)) return null;
  const { name, roles } = fieldsOf(user);
  return {
    userName: textOf(name) || 'Unknown',
    message: textOf(data.message),
    roles: recordsOf(roles)
      .map((role) => ({ name: textOf(role.name), message: textOf(role.message) }))
      .filter((role) => role.name),
  };
}

export function readRainMessage({ data, user }: Fields): RainMessageUpdate | null {
  if (!isRecord(data) || data.__typename !== 'ChatMessageDataRain' || !isRecord(data.rain)) return null;
  const receivers = recordsOf(data.rain.rainUsers);
  if (receivers.length === 0) return null;
  const amount = number(data.rain.amount);
  return {
    giverName: textOf(fieldsOf(user).name),
    currency: textOf(data.rain.currency).trim().toLowerCase(),
    amount,
    userCount: receivers.length,
    individualAmount: amount / receivers.length,
    receiverNames: receivers.map((receiver) => textOf(fieldsOf(receiver.user).name)).filter(Boolean),
  };
}

const number = (value: unknown): number => (Number.isFinite(Number(value ?? 0)) ? Number(value ?? 0) : 0);
