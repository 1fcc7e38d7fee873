import assert from 'node:assert/strict';
import { test } from 'node:test';
import { COMPUTER_BUSY } from '../../common/bridge.ts';
import { ManualClock } from '../../common/clock.ts';
import { HttpError, stakeRequestNotSent } from '../../common/fate.ts';
import type { MoneyQuote } from '../../common/money/stake.ts';
import type { CopyRecord } from '../../common/sports/copies.ts';
import type { SportBetRecord } from './bets.ts';
import { CopyBooks } from './books.ts';
import { SportsCasino } from './casino.ts';
import { Copier } from './copier.ts';
import { DEFAULTS } from './rules.ts';

const RULES = { ...DEFAULTS, maxOdds: 3, amount: 1 };

/** Returns a bet from the feed. The casino in `begin` finds it by its number. */
function bet(selection: string, more: Partial<SportBetRecord> = {}): SportBetRecord {
  const outcome = {
    id: selection,
    odds: 1.5,
    name: '',
    sport: 'tennis',
    fixtureName: 'A - B',
    fixtureStatus: 'live',
    marketStatus: 'active',
    active: true,
  };
  return {
    id: `id-${selection}`,
    iid: `sport:${selection}`,
    event: 'A - B',
    user: 'stranger',
    odds: 1.5,
    amount: 5,
    currency: 'btc',
    createdAt: '',
    outcomes: [outcome],
    verified: false,
    ...more,
  };
}

type Placing = (variables: { readonly outcomeIds: readonly string[] }) => unknown;

const accept: Placing = ({ outcomeIds }) => ({
  data: {
    sportBet: {
      id: `copy-${outcomeIds}`,
      amount: 1,
      currency: 'usdt',
      potentialMultiplier: 1.5,
      outcomes: outcomeIds.map((id) => ({ id, odds: 1.5 })),
    },
  },
});

/**
 * Starts to copy. `steps` logs all changes of the records and all bets at the casino, in order. Steps that
 * start with `breaks` fail.
 */
function begin({ placing = accept, breaks = '' }: { placing?: Placing; breaks?: string } = {}) {
  const clock = new ManualClock();
  const steps: string[] = [];
  const said: string[] = [];
  const step = async (name: string) => {
    steps.push(name);
    if (name.startsWith(breaks) && breaks) throw new Error('The disk is full.');
    return true;
  };
  const kept = {
    begin: async () => ({ version: 1, saved: null, records: [], reservations: [] }) as const,
    reserve: ({ source }: CopyRecord) => step(`reserve ${source}`),
    keep: ([record]: readonly CopyRecord[]) => step(`keep ${record!.source} ${record!.state}`),
    release: (key: string) => step(`release ${key.split(':')[1]}`),
    saveSettings: () => step('settings'),
  };
  const books = new CopyBooks(kept, { version: 1, saved: null, records: [], reservations: [] });
  const casino = new SportsCasino(async ({ operationName, variables = {} }) => {
    if (operationName === 'VornSportsBet') {
      steps.push(`place ${variables.outcomeIds}`);
      const reply = await placing(variables as never);
      return typeof reply === 'string' ? reply : JSON.stringify(reply);
    }
    const [, selection = ''] = String(variables.iid).split(':');
    const { outcomes } = bet(selection);
    const found = outcomes.map(({ fixtureStatus, marketStatus, ...outcome }) => ({
      outcome,
      market: { status: marketStatus },
      fixture: { status: fixtureStatus, name: 'A - B' },
    }));
    return JSON.stringify({
      data: { bet: { iid: variables.iid, bet: { __typename: 'SportBet', outcomes: found } } },
    });
  });
  const copier = new Copier({
    casino,
    books,
    clock,
    player: 'Player',
    isConnected: () => true,
    stakeOf: () => ({ amountNumber: 1, currency: 'usdt' }) as MoneyQuote,
    onPlaced: () => {},
    onChange: () => {},
    say: (text) => said.push(text),
  });
  copier.run(RULES);
  return { copier, books, clock, steps, said };
}

test('a copy is saved before its bet is placed, and each selection is copied only once', async () => {
  const { copier, clock, steps } = begin();
  copier.consider(bet('a'));
  copier.consider(bet('a'));
  // Another player bets on the same selection, before the first copy and after it.
  copier.consider(bet('a', { id: 'x', iid: 'sport:x', user: 'other' }));
  copier.consider(bet('b', { user: 'PLAYER' }));
  await clock.pass(0);
  copier.consider(bet('a', { id: 'y', iid: 'sport:y', user: 'third' }));
  copier.consider(bet('c'));
  await clock.pass(0);
  assert.deepEqual(steps, [
    'reserve sport:a',
    'place a',
    'keep sport:a accepted',
    'reserve sport:c',
    'place c',
    'keep sport:c accepted',
  ]);
});

test('a copy that cannot be saved is not placed, and copying stops', async () => {
  const { copier, clock, steps, said } = begin({ breaks: 'reserve' });
  copier.consider(bet('a'));
  copier.consider(bet('b'));
  await clock.pass(0);
  assert.deepEqual(
    [steps, said, copier.isRunning],
    [['reserve sport:a'], ['The disk is full. Copying has stopped.'], false],
  );
  copier.assertReady();
});

test('a bet can be copied again only if its copy was certainly not placed', async () => {
  const refuse =
    (message: string, errorType?: string): Placing =>
    () => ({ data: null, errors: [{ message, errorType }] });
  const cases: readonly [name: string, placing: Placing, end: string, isRunning: boolean, words: RegExp][] = [
    ['a closed market', refuse('The market is suspended'), 'release 1', true, /suspended/],
    ['no balance', refuse('Insufficient balance'), 'release 1', false, /Insufficient balance/],
    [
      'an expired login',
      refuse('Who are you', 'sessionExpired'),
      'release 1',
      false,
      /^Who are you\. Sign in again .* Copying has stopped\.$/,
    ],
    [
      'an internal error, whatever its text',
      refuse('Ledger: insufficient funds', 'INTERNAL_SERVER_ERROR'),
      'keep sport:a uncertain',
      false,
      /insufficient funds/,
    ],
    [
      'a stake that is too low for this market',
      refuse('Minimum bet is 1 USDT'),
      'release 1',
      true,
      /^Minimum bet is 1 USDT\. This bet was not copied\.$/,
    ],
    [
      'a failure of the casino that sounds like a refusal',
      refuse('Invalid time value'),
      'keep sport:a uncertain',
      false,
      /Invalid time value/,
    ],
    [
      'an unknown error',
      refuse('Something went wrong'),
      'keep sport:a uncertain',
      false,
      /Something went wrong/,
    ],
    [
      'an error without words',
      refuse(''),
      'keep sport:a uncertain',
      false,
      /^Copying has stopped\. The casino gave no reason\. This bet may have been placed/,
    ],
    [
      'another bet than asked',
      () => ({ data: { sportBet: { id: 'z' } } }),
      'keep sport:a uncertain',
      false,
      /does not match/,
    ],
    ['a page', () => '<html>', 'keep sport:a uncertain', false, /response was not received/],
    [
      'a status that asks to slow down',
      () => {
        throw new HttpError(429, '');
      },
      'release 1',
      true,
      /^Please slow down! This bet was not copied\.$/,
    ],
    [
      'a request that never left',
      () => {
        throw stakeRequestNotSent('No page');
      },
      'release 1',
      false,
      /was not sent/,
    ],
    [
      'a lost connection',
      () => {
        throw new Error('Failed to fetch');
      },
      'keep sport:a uncertain',
      false,
      /response was not received/,
    ],
  ];
  for (const [name, placing, end, isRunning, words] of cases) {
    const { copier, clock, steps, said } = begin({ placing });
    copier.consider(bet('a'));
    await clock.pass(0);
    assert.deepEqual([steps.at(-1), copier.isRunning], [end, isRunning], name);
    assert.match(said.at(-1) ?? '', words, name);

    copier.run(RULES);
    copier.consider(bet('a'));
    await clock.pass(1000);
    assert.equal(steps.filter((step) => step === 'place a').length, end.startsWith('keep') ? 1 : 2, name);
  }
});

test('while the casino refuses each bet, only one is placed a second', async () => {
  const { copier, clock, steps } = begin({ placing: () => ({ errors: [{ message: 'Please slow down!' }] }) });
  for (const selection of 'abcde') copier.consider(bet(selection));
  await clock.pass(2500);
  assert.deepEqual(
    steps.filter((step) => step.startsWith('place')),
    ['place a', 'place b', 'place c'],
  );
});

test('a copy that could not be sent is checked again and then placed', async () => {
  let isBusy = true;
  const { copier, clock, steps, said } = begin({
    placing(variables) {
      if (!isBusy) return accept(variables);
      isBusy = false;
      throw stakeRequestNotSent(Object.assign(new Error('Busy'), { code: COMPUTER_BUSY }));
    },
  });
  copier.consider(bet('a'));
  await clock.pass(0);
  assert.deepEqual(steps, [
    'reserve sport:a',
    'place a',
    'release 1',
    'reserve sport:a',
    'place a',
    'keep sport:a accepted',
  ]);
  assert.equal(said.length, 1);
});

test('if a placed copy cannot be saved, nothing more is copied until the window is reopened', async () => {
  const { copier, clock, steps } = begin({ breaks: 'keep' });
  copier.consider(bet('a'));
  copier.consider(bet('b'));
  await clock.pass(0);
  assert.deepEqual([steps.length, copier.isRunning], [3, false]);
  assert.throws(() => copier.assertReady(), /disk is full/);
});

test('Stop drops delayed and waiting copies, and waits for the one in flight', async () => {
  let answer = () => {};
  const { copier, clock, steps } = begin({
    placing: (variables) =>
      new Promise((resolve) => {
        answer = () => resolve(accept(variables));
      }),
  });
  copier.run({ ...RULES, delaySeconds: 5 });
  copier.consider(bet('a'));
  await clock.pass(4999);
  assert.deepEqual(steps, []);
  await copier.stop();
  await clock.pass(10_000);
  assert.deepEqual(steps, []);

  copier.run(RULES);
  copier.consider(bet('a'));
  copier.consider(bet('b'));
  await clock.pass(0);
  let isStopped = false;
  const stopping = copier.stop().then(() => {
    isStopped = true;
  });
  await clock.pass(0);
  assert.deepEqual([copier.isPlacing, isStopped], [true, false]);
  assert.throws(() => copier.assertReady(), /still finishing/);
  answer();
  await stopping;
  await clock.pass(0);
  assert.deepEqual(steps, ['reserve sport:a', 'place a', 'keep sport:a accepted']);
});

test('after Stop, the last message says that copying has stopped, whatever has become of the last copy', async () => {
  const cases: readonly [placing: Placing, words: string][] = [
    [accept, 'Bet copied. Its result will update when the event settles. Copying has stopped.'],
    [
      () => ({ errors: [{ message: 'Minimum bet is 1 USDT' }] }),
      'Minimum bet is 1 USDT. This bet was not copied. Copying has stopped.',
    ],
    [
      () => {
        throw stakeRequestNotSent(Object.assign(new Error('Busy'), { code: COMPUTER_BUSY }));
      },
      'Copying has stopped.',
    ],
  ];
  for (const [placing, words] of cases) {
    let answer = () => {};
    const asked = new Promise<void>((resolve) => {
      answer = resolve;
    });
    const { copier, clock, said } = begin({ placing: (variables) => asked.then(() => placing(variables)) });
    copier.consider(bet('a'));
    await clock.pass(0);
    const stopping = copier.stop();
    answer();
    await stopping;
    assert.deepEqual(said, [words]);
  }
});
