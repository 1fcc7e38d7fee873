import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeFeedBet, normalizeLookupBet, normalizeOwnBet, sportName } from './bets.ts';
import { isSettled } from './own-bets.ts';
import {
  DEFAULTS,
  normalizeConfig,
  type Reason,
  ruleAgainst,
  ruleAgainstSeen,
  type SportsCopySettings,
} from './rules.ts';

interface Pick {
  readonly id?: string;
  readonly odds?: number;
  readonly now?: number | null;
  readonly active?: boolean;
  readonly market?: string;
  readonly fixture?: string | null;
  readonly sport?: string;
}

/** Returns a bet in the casino's format. `odds` are those that its player got, and `now` the current ones. */
function told(picks: readonly Pick[], more: object = {}) {
  return {
    id: 'wrapper',
    iid: 'sport:1',
    bet: {
      __typename: 'SportBet',
      id: 'bet',
      amount: '2.5',
      currency: 'BTC',
      user: { name: 'Ana' },
      outcomes: picks.map(({ id = 'x', odds = 1.005, ...pick }) => ({
        id,
        odds,
        outcome: {
          id,
          odds: pick.now === undefined ? odds : pick.now,
          active: pick.active ?? true,
          name: 'Home',
        },
        market: { status: pick.market ?? 'active' },
        fixture: {
          name: 'A - B',
          status: pick.fixture === undefined ? 'Live' : pick.fixture,
          tournament: { category: { sport: { slug: pick.sport ?? 'Soccer' } } },
        },
      })),
      ...more,
    },
  };
}

test('missing rules get their defaults, and invalid ones are refused with a reason', () => {
  assert.deepEqual(normalizeConfig(undefined), DEFAULTS);
  assert.deepEqual(Object.keys(normalizeConfig({})), Object.keys(DEFAULTS));
  const good = {
    minOdds: '1.5',
    maxOdds: 2,
    delaySeconds: 2.5,
    excludedSports: [' Soccer', 'chess', 'football'],
  };
  assert.deepEqual(normalizeConfig(good), {
    ...DEFAULTS,
    minOdds: 1.5,
    maxOdds: 2,
    delaySeconds: 2.5,
    excludedSports: ['football'],
  });
  const bad: readonly [object, RegExp][] = [
    [{ maxOdds: 1 }, /maximum odds must be 1.001/],
    [{ minOdds: 1.5, maxOdds: 1.2 }, /below the minimum/],
    [{ minOdds: Number.NaN }, /minimum odds/],
    [{ minOdds: true }, /minimum odds/],
    [{ minOutcomes: 2.5 }, /whole number/],
    [{ maxOutcomes: 21 }, /2 to 20/],
    [{ delaySeconds: 3601 }, /delay/],
    [{ liveOnly: 'true' }, /liveOnly/],
    [{ excludedSports: null }, /^Error: Sports exclusions are invalid\.$/],
  ];
  for (const [settings, words] of bad) assert.throws(() => normalizeConfig(settings), words);
});

test('a bet from the feed is checked by its original odds, and a looked-up bet by its current state', () => {
  const multi: Partial<SportsCopySettings> = { multiOutcome: true, maxOdds: 3 };
  const two = [{ id: 'a' }, { id: 'b' }];
  const cases: readonly [picks: readonly Pick[], rules: object, feed: Reason | null, now: Reason | null][] = [
    [[{}], {}, null, null],
    [[{ odds: 1.02 }], {}, 'odds_range', 'total_odds'],
    [[{ now: 1.02 }], {}, null, 'total_odds'],
    [[{ active: false }], {}, null, 'market_unavailable'],
    [[{ market: 'suspended' }], {}, null, 'market_unavailable'],
    [[{ fixture: 'Ended' }], { liveOnly: false }, null, 'event_finished'],
    [[{ fixture: null }], {}, null, 'event_unclear'],
    [[{ fixture: 'active' }], {}, null, 'not_live'],
    [[{ fixture: 'active' }], { liveOnly: false }, null, null],
    [[{}], { excludedSports: ['football'] }, 'excluded_sport', 'excluded_sport'],
    [[{ sport: '' }], { excludedSports: ['tennis'] }, null, 'sport_unclear'],
    [two, { maxOdds: 3 }, 'outcome_count', 'outcome_count'],
    [two, multi, null, null],
    [[{}], multi, 'outcome_count', 'outcome_count'],
    [two, { ...multi, minOutcomes: 3 }, 'outcome_count', 'outcome_count'],
  ];
  for (const [picks, changed, feed, now] of cases) {
    const rules = normalizeConfig({ ...DEFAULTS, ...changed });
    const name = JSON.stringify([picks, changed]);
    const seen = normalizeFeedBet(told(picks))!;
    assert.equal(ruleAgainst(seen, rules), feed, name);
    const verified = normalizeLookupBet({ data: { bet: told(picks) } }, seen)!;
    assert.equal(ruleAgainst(verified, rules), now, name);
    assert.equal(ruleAgainstSeen(seen, rules), feed ?? (now === 'not_live' ? now : null), name);
  }
});

test('an incomplete bet is ignored', () => {
  assert.equal(normalizeFeedBet(told([{}]))?.event, 'A - B');
  assert.equal(normalizeFeedBet(told([{ id: 'a' }, { id: 'b' }]))?.event, 'Multi (2)');
  assert.equal(normalizeFeedBet(told([{}], { potentialMultiplier: 7 }))?.odds, 7);
  for (const wrong of [
    null,
    'bet',
    {},
    told([]),
    told([{}, {}]),
    told([{ id: '' }]),
    told([{ odds: 1 }]),
    told([{}], { __typename: 'RacingBet' }),
    told(Array.from({ length: 21 }, (_, id) => ({ id: `${id}` }))),
  ]) {
    assert.equal(normalizeFeedBet(wrong), null, JSON.stringify(wrong)?.slice(0, 200));
  }
  assert.deepEqual([' ICE-Hockey ', 'cs2', 'Chess'].map(sportName), ['hockey', 'esports', 'chess']);
});

test('an own bet is settled only if the casino says so and names its payout', () => {
  const cases: readonly [more: object, isOver: boolean][] = [
    [{ active: false, status: 'settled', payout: 0 }, true],
    [{ active: false, status: 'settledManual', payout: 3 }, true],
    [{ active: false, status: 'settled' }, false],
    [{ active: false, status: 'somethingNew', payout: 3 }, false],
    [{ status: 'settled', payout: 3 }, false],
    [{ active: true, status: 'settled', payout: 3 }, false],
  ];
  for (const [more, isOver] of cases) {
    const { bet } = told([{}], more);
    assert.equal(isSettled(normalizeOwnBet(bet)!), isOver, JSON.stringify(more));
  }
  for (const more of [
    { id: '' },
    { currency: '' },
    { amount: true },
    { outcomes: [1] },
    { __typename: 'RacingBet' },
  ]) {
    assert.equal(normalizeOwnBet(told([{}], more).bet), null, JSON.stringify(more));
  }
});
