import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createSession, type LiveStatsCaptureToken } from './session.ts';

const rest = (route: string, body: object = { currency: 'btc' }) => ({
  apiUrl: `https://stake.test/_api/casino/${route}`,
  options: { method: 'POST', body: JSON.stringify(body) },
});
const graphql = (query: string, variables: object) => ({
  apiUrl: 'https://stake.test/_api/v1/graphql',
  requestBody: { query, variables },
});

type Placed = { amount: number; cashoutAt: number };
const placeCrash = (bet: Placed) =>
  graphql('mutation MultiplayerCrashBet { multiplayerCrashBet(amount: $amount) { id } }', {
    ...bet,
    currency: 'btc',
  });
const placeSlide = (...bets: Placed[]) =>
  graphql('mutation SlideBets { slideBets(bets: $bets) { id } }', { bets, currency: 'btc' });

const settled = (id: string, changes: object = {}) => ({
  id,
  active: false,
  currency: 'btc',
  amount: 1,
  payout: 2,
  payoutMultiplier: 2,
  ...changes,
});
/** A crash or slide bet, first open and then settled. */
const open = (id: string, changes: object = {}) => ({
  id,
  gameId: 'round:1',
  currency: 'btc',
  amount: 1,
  cashoutAt: 2,
  ...changes,
});
const final = (id: string, changes: object = {}) =>
  open(id, { result: 'autocashout', payout: 2, payoutMultiplier: 2, ...changes });

const OK = { ok: true, status: 200 };
const newSession = () => createSession({ currency: 'btc' });
type Session = ReturnType<typeof newSession>;
const bets = (session: Session) => session.snapshot().totals.bets;

function capture(session: Session, request: object): LiveStatsCaptureToken {
  const token = session.capture(request);
  assert.ok(token, JSON.stringify(request));
  return token;
}

test('a bet with a lost answer counts as unknown, and a refused one does not count', () => {
  const error = { errors: [{ message: 'oops' }] };
  const refusal = { errors: [{ errorType: 'insufficientBalance' }] };
  const LOST = { ok: false, status: 0 };
  const cases: [what: string, unknown: number, request: object, body: unknown, reply: object][] = [
    ['no answer', 1, rest('dice/roll'), '', LOST],
    ['a server error', 1, rest('dice/roll'), error, { ok: false, status: 500 }],
    ['a page in place of the bet', 1, rest('dice/roll'), '<html>', OK],
    ['an unknown error', 1, rest('dice/roll'), error, OK],
    ['refused', 0, rest('dice/roll'), refusal, OK],
    ['too many requests', 0, rest('dice/roll'), '', { ok: false, status: 429 }],
    ['an open hand', 0, rest('blackjack/bet'), { blackjackBet: { id: 'b1', active: true } }, OK],
    ['a step of a hand', 0, rest('blackjack/next'), '', LOST],
  ];
  for (const [what, unknown, request, body, reply] of cases) {
    const session = newSession();
    assert.equal(session.observe(capture(session, request), body, reply), false);
    const { totals, games } = session.snapshot();
    assert.deepEqual([totals.bets, totals.unknown, games.length], [0, unknown, unknown], what);
  }
  const session = newSession();
  const early = capture(session, rest('dice/roll'));
  session.reset();
  session.observe(early, '', LOST);
  assert.equal(session.snapshot().totals.unknown, 0, 'it was placed before the reset');
});

test('only requests that place or continue a bet are followed', () => {
  const session = newSession();
  const crash = placeCrash({ amount: 1, cashoutAt: 2 });
  const cases: [string, object, string | null][] = [
    ['the path of another game', rest('dice/bet'), null],
    ['dice', rest('dice/roll'), 'dice roll'],
    ['a name with a hyphen', rest('dragon-tower/bet'), 'dragontower bet'],
    ['a bare path', { ...rest(''), apiUrl: '/_api/casino/wheel/spin/' }, 'wheel spin'],
    ['a step of a hand', rest('hilo/cashout'), 'hilo cashout'],
    ['a step of a game without steps', rest('limbo/next'), null],
    ['an unknown game', rest('constructor/bet'), null],
    ['a bad currency', rest('dice/roll', { currency: 'b-c' }), null],
    ['no currency: that of the statistics', rest('dice/roll', {}), 'dice roll'],
    ['GET', { ...rest('dice/roll'), options: { method: 'GET', body: '{}' } }, null],
    ['no JSON', { ...rest('dice/roll'), options: { method: 'POST', body: 'x' } }, null],
    ['a mutation', graphql('mutation A { flipBet(amount: 1) { id } }', {}), 'flip bet'],
    ['a query', graphql('query A { flipBet { id } }', {}), null],
    ['two bets at once', graphql('mutation A { flipBet(a: 1) { id } plinkoBet(a: 1) { id } }', {}), null],
    ['no bet', graphql('mutation A { rotateSeedPair(a: 1) { id } }', {}), null],
    ['crash', crash, 'crash bet'],
    ['crash without a target', placeCrash({ amount: 1, cashoutAt: 1 }), null],
    ['a slide batch', placeSlide({ amount: 0, cashoutAt: 1.01 }), 'slide bet'],
    ['an empty slide batch', placeSlide(), null],
    ['one bad bet in a batch', placeSlide({ amount: 1, cashoutAt: 2 }, { amount: -1, cashoutAt: 2 }), null],
    ['an empty record', {}, null],
  ];
  for (const [name, request, expected] of cases) {
    const token = session.capture(request);
    assert.equal(token && `${token.game} ${token.operation}`, expected, name);
  }
});

test('a reply counts its bet once, but not if the bet was placed before a reset', () => {
  const session = newSession();
  const token = capture(session, rest('dice/roll'));
  const reply = JSON.stringify({ diceRoll: settled('a') });
  assert.equal(session.observe(token, reply, OK), true);
  assert.equal(session.observe(token, reply, OK), false, 'the reply was counted before');

  const early = capture(session, rest('dice/roll'));
  session.reset();
  assert.equal(
    session.observe(early, { diceRoll: settled('b') }, OK),
    false,
    'it was placed before the reset',
  );
  const late = capture(session, rest('dice/roll'));
  assert.equal(session.observe(late, { diceRoll: settled('c') }, OK), true);
  assert.equal(bets(session), 1);
});

test('a bet in a failed or wrong reply does not count as settled', () => {
  for (const [body, reply] of [
    [{ diceRoll: settled('a') }, { ok: false, status: 500 }],
    [{ errors: [{ message: 'no' }], data: { diceRoll: settled('a') } }, OK],
    ['<html>', OK],
    [{ diceRoll: settled('a', { currency: 'eth' }) }, OK],
  ] as const) {
    const session = newSession();
    assert.equal(session.observe(capture(session, rest('dice/roll')), body, reply), false);
    assert.equal(bets(session), 0);
  }
});

test('a hand counts when it ends, if its first request was seen', () => {
  const session = newSession();
  const step = (route: string, body: object) => session.observe(capture(session, rest(route)), body, OK);
  assert.equal(step('blackjack/next', { blackjackNext: settled('foreign') }), false);
  assert.equal(step('blackjack/bet', { blackjackBet: settled('a', { active: true }) }), false);
  assert.equal(step('blackjack/next', { blackjackNext: settled('a', { active: true }) }), false);
  assert.equal(step('blackjack/next', { blackjackNext: settled('a') }), true);

  const bonus = settled('s', { state: { nextSpinType: 'BONUS' } });
  assert.equal(step('slots-samurai/bet', { slotsSamuraiBet: bonus }), false);
  assert.equal(session.diagnostics().pending, 1);
  assert.equal(step('slots-samurai/next', { slotsSamuraiNext: settled('s') }), true);
  assert.equal(session.diagnostics().pending, 0);
  assert.equal(bets(session), 2);
});

test('a hand with a lost step counts once, as unknown', () => {
  const session = newSession();
  const step = (route: string, body: object | string, reply: object = OK) =>
    session.observe(capture(session, rest(route)), body, reply);
  const unknown = () => session.snapshot().totals.unknown;
  step('blackjack/bet', { blackjackBet: settled('a', { active: true }) });
  step('blackjack/next', { errors: [{ message: 'Slow down' }] }, { ok: false, status: 429 });
  assert.equal(unknown(), 0);
  step('blackjack/next', '', { ok: false, status: 0 });
  step('blackjack/next', '', { ok: false, status: 0 });
  step('blackjack/next', { blackjackNext: settled('a') });
  assert.deepEqual([bets(session), unknown()], [0, 1]);
});

test('a hand that is finished elsewhere counts once, when the casino reports its end', () => {
  const cases: [what: string, opening: object, steps: [body: object | string, reply: object][]][] = [
    ['left open', { active: true }, []],
    ['a step was refused', { active: true }, [['', { ok: false, status: 429 }]]],
    ['an answer was lost', { active: true }, [['', { ok: false, status: 0 }]]],
  ];
  for (const [what, opening, steps] of cases) {
    const session = newSession();
    const totals = () => {
      const { bets, unknown, payout } = session.snapshot().totals;
      return [bets, unknown, payout];
    };
    session.observe(capture(session, rest('hilo/bet')), { hiloBet: settled('a', opening) }, OK);
    for (const [body, reply] of steps) session.observe(capture(session, rest('hilo/next')), body, reply);
    assert.equal(session.hearEnd(settled('a', { active: true })), false, 'the hand is still open');
    assert.equal(session.hearEnd(settled('a stranger’s')), false);
    assert.equal(session.hearEnd(settled('a', { payout: 3, payoutMultiplier: 3 })), true, what);
    session.hearEnd(settled('a'));
    session.observe(capture(session, rest('hilo/cashout')), { hiloCashout: settled('a') }, OK);
    assert.deepEqual(totals(), [1, 0, 3], what);
  }
});

test('the feed does not end a samurai bet with free spins left, only its last reply does', () => {
  const session = newSession();
  const bonus = settled('s', { state: { nextSpinType: 'bonus' } });
  session.observe(capture(session, rest('slots-samurai/bet')), { slotsSamuraiBet: bonus }, OK);
  assert.equal(session.hearEnd(settled('s')), false);
  const last = { slotsSamuraiNext: settled('s', { payout: 9, payoutMultiplier: 9 }) };
  session.observe(capture(session, rest('slots-samurai/next')), last, OK);
  assert.equal(session.snapshot().totals.payout, 9);
});

/** Each case has a name, its steps, and the number of bets that must be counted. */
test('a crash or slide bet counts once, whether its result or its reply comes first', () => {
  const one = { amount: 1, cashoutAt: 2 };
  const crashReply = (id: string) => ({ data: { multiplayerCrashBet: open(id) } });
  const slideReply = (...ids: string[]) => ({ data: { slideBets: ids.map((id) => open(id)) } });

  const cases: [string, (session: Session) => void, number][] = [
    [
      'the reply, then the result twice',
      (session) => {
        session.observe(capture(session, placeCrash(one)), crashReply('a'), OK);
        assert.equal(session.settlePendingCrash(final('a')), true);
        assert.equal(session.settlePendingCrash(final('a')), false);
      },
      1,
    ],
    [
      'result, then reply',
      (session) => {
        const token = capture(session, placeCrash(one));
        assert.equal(session.settlePendingCrash(final('a')), true);
        assert.equal(session.observe(token, crashReply('a'), OK), false);
      },
      1,
    ],
    [
      'targets that the casino has rounded',
      (session) => {
        session.observe(capture(session, placeCrash({ amount: 1, cashoutAt: 2.004 })), crashReply('a'), OK);
        assert.equal(session.settlePendingCrash(final('a')), true);
        const batch = placeSlide({ amount: 1, cashoutAt: 2.004 }, one);
        session.observe(capture(session, batch), slideReply('b', 'c'), OK);
        for (const id of ['b', 'c']) session.settlePendingSlide(final(id));
      },
      3,
    ],
    [
      'a result that fits two requests waits for a reply',
      (session) => {
        const [first, second] = [capture(session, placeCrash(one)), capture(session, placeCrash(one))];
        assert.equal(session.settlePendingCrash(final('b')), false);
        assert.equal(session.observe(second, crashReply('b'), OK), true);
        session.observe(first, crashReply('a'), OK);
        session.settlePendingCrash(final('a', { result: 'busted', payout: 0, payoutMultiplier: 0 }));
      },
      2,
    ],
    [
      'the result of a bet placed elsewhere',
      (session) => {
        session.observe(capture(session, placeCrash(one)), crashReply('a'), OK);
        assert.equal(session.settlePendingCrash(final('a', { gameId: 'round:2' })), false);
        assert.equal(session.settlePendingCrash(final('b')), false);
      },
      0,
    ],
    [
      'a refused bet is forgotten',
      (session) => {
        session.observe(capture(session, placeCrash(one)), '{}', { ok: false, status: 422 });
        session.settlePendingCrash(final('a'));
      },
      0,
    ],
    [
      'a bet with a lost reply can still be settled',
      (session) => {
        session.observe(capture(session, placeCrash(one)), '<html>', { ok: false, status: 502 });
        session.settlePendingCrash(final('a'));
      },
      1,
    ],
    [
      'placed before a reset',
      (session) => {
        session.observe(capture(session, placeCrash(one)), crashReply('a'), OK);
        session.reset();
        session.settlePendingCrash(final('a'));
      },
      0,
    ],
    [
      'a batch of equal bets',
      (session) => {
        session.observe(capture(session, placeSlide(one, one, one)), slideReply('c', 'a', 'b'), OK);
        for (const id of ['a', 'b', 'c', 'c']) session.settlePendingSlide(final(id));
      },
      3,
    ],
    [
      'a batch of equal bets whose reply was lost',
      (session) => {
        session.observe(capture(session, placeSlide(one, one, one)), '', { ok: false, status: 0 });
        for (const id of ['a', 'b', 'c', 'd']) session.settlePendingSlide(final(id));
      },
      3,
    ],
    [
      'a result that fits two requests, of which neither was answered',
      (session) => {
        for (const request of [placeSlide(one, one), placeSlide(one, one)]) {
          session.observe(capture(session, request), '', { ok: false, status: 0 });
        }
        for (const id of ['a', 'b']) session.settlePendingSlide(final(id));
      },
      2,
    ],
    [
      'an earlier batch of the same window was only accepted in part',
      (session) => {
        const [window, another] = [{}, {}];
        session.observe(session.capture(placeSlide(one, one), window)!, slideReply('a'), OK);
        session.capture(placeSlide(one), another);
        session.capture(placeSlide(one, one), window);
        for (const id of ['b', 'c']) session.settlePendingSlide(final(id), window);
      },
      2,
    ],
    [
      'the first result of a batch overtakes the reply',
      (session) => {
        const token = capture(session, placeSlide(one, one));
        session.settlePendingSlide(final('b'));
        session.observe(token, slideReply('a', 'b'), OK);
        session.settlePendingSlide(final('a'));
      },
      2,
    ],
    [
      'a batch with ids in its reply was accepted, even beside an error',
      (session) => {
        const body = { errors: [{ message: 'late' }], ...slideReply('a') };
        session.observe(capture(session, placeSlide(one)), body, OK);
        session.settlePendingSlide(final('a'));
      },
      1,
    ],
    [
      'a refused batch is forgotten',
      (session) => {
        session.observe(capture(session, placeSlide(one)), '{}', { ok: false, status: 400 });
        session.settlePendingSlide(final('a'));
      },
      0,
    ],
    [
      'a batch that was never sent',
      (session) => {
        const notSent = { ok: false, status: 0, requestNotSent: true };
        session.observe(capture(session, placeSlide(one)), '', notSent);
        session.settlePendingSlide(final('a'));
      },
      0,
    ],
    [
      'many lost replies do not keep the next batch from being counted',
      (session) => {
        for (let i = 0; i < 200; i++) capture(session, placeSlide({ amount: 5, cashoutAt: 3 }));
        assert.equal(session.diagnostics().slideFlights, 128);
        session.observe(capture(session, placeSlide(one)), slideReply('a'), OK);
        session.settlePendingSlide(final('a'));
      },
      1,
    ],
  ];
  for (const [name, steps, counted] of cases) {
    const session = newSession();
    steps(session);
    assert.equal(bets(session), counted, name);
  }
});

test('a bet that its window has abandoned is unknown until its result is heard, and counts once', () => {
  const session = newSession();
  const [window, another] = [{}, {}];
  const totals = () => {
    const { bets, unknown, wagered } = session.snapshot().totals;
    return [bets, unknown, wagered];
  };
  const place = (request: object, body: object | string, reply: object = OK, from = window) =>
    session.observe(session.capture(request, from)!, body, reply);
  const one = { amount: 1, cashoutAt: 2 };
  const busted = { result: 'busted', payout: 0, payoutMultiplier: 0, amount: 1, currency: 'btc' };

  const late = session.capture(placeCrash(one), window)!;
  place(placeCrash(one), { data: { multiplayerCrashBet: open('theirs') } }, OK, another);
  place(placeSlide(one, one), { data: { slideBets: [open('a'), open('b')] } });
  session.abandon(window);
  assert.deepEqual(totals(), [0, 3, 0]);

  session.observe(late, '', { ok: false, status: 422 });
  assert.deepEqual(totals(), [0, 2, 0], 'it was never placed');
  assert.equal(session.hearEnd({ ...busted, id: 'a', result: 'pending' }), false);
  assert.equal(session.hearEnd({ ...busted, id: 'a stranger’s' }), false);
  for (const _ of ['the feed', 'another window']) session.hearEnd({ ...busted, id: 'a' });
  session.settlePendingSlide(final('a'));
  assert.deepEqual(totals(), [1, 1, 1]);

  session.reset();
  session.hearEnd({ ...busted, id: 'b' });
  assert.deepEqual(totals(), [0, 0, 0], 'it was placed before the reset');
});

test('a listener that fails does not stop the counting', () => {
  const session = createSession({
    currency: 'btc',
    onChange: () => {
      throw new Error('listener');
    },
  });
  assert.equal(session.observe(capture(session, rest('dice/roll')), { diceRoll: settled('a') }, OK), true);
});
