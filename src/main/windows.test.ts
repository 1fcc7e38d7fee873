import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { GameParams } from '../common/session.ts';
import { ShellDouble, type WindowDouble } from '../shell/double.ts';
import { startApplication } from './application.ts';
import { readStart } from './settings.ts';

const DICE: GameParams = {
  apiUrl: 'https://stake.com/_api/graphql',
  accessToken: 'secret-token',
  cookieHeader: 'session=secret-cookie',
  userAgent: 'Browser/1 (a; b)',
  userName: 'Ana',
  gameId: 'dice',
  gameName: 'Dice & more',
  selectedCurrency: 'usdt',
  betIntervalMs: 100,
  balances: [{ available: { amount: 1 } }],
};
const SPORTS: GameParams = { ...DICE, gameId: 'sports' };

function begin() {
  const shell = new ShellDouble();
  const application = startApplication(shell, readStart({ VORN_PROFILE: '/nowhere' }));
  const open = (params: GameParams) => application.openGame(params) as WindowDouble;
  return { shell, home: shell.windows[0]!, open };
}

const settle = () => new Promise((resolve) => setImmediate(resolve));

test('a game window gets the login by message after every load, and never in its address', () => {
  const { open } = begin();
  const window = open(DICE);
  const query = new URL(window.url).search;
  assert.ok(!/secret|accessToken|cookieHeader/.test(query));
  assert.ok(
    query.endsWith(
      '&gameId=dice&gameName=Dice%20%26%20more&selectedCurrency=usdt&betIntervalMs=100&balances=',
    ),
  );
  window.loaded.emit();
  window.loaded.emit();
  assert.deepEqual(window.received, Array(2).fill({ channel: 'originals-game-params', payload: DICE }));
});

test('an account has one sports window', () => {
  const cases: [name: string, again: Partial<GameParams>, isSame: boolean][] = [
    ['the name in another case', { userName: ' ANA ' }, true],
    ['another token of the same name', { accessToken: 'new' }, true],
    ['another name', { userName: 'Bea' }, false],
    ['another casino', { apiUrl: 'https://mirror.test/_api/graphql' }, false],
    ['no token', { accessToken: '' }, false],
    ['another game', { gameId: 'dice' }, false],
  ];
  for (const [name, again, isSame] of cases) {
    const { open } = begin();
    const first = open(SPORTS);
    first.hide();
    assert.equal(open({ ...SPORTS, ...again }) === first, isSame, name);
    assert.equal(first.isShown, isSame, name);
  }
  const { open } = begin();
  const nameless = { ...SPORTS, userName: 'unknown' };
  assert.equal(open(nameless), open(nameless));
  assert.notEqual(open(nameless), open({ ...nameless, accessToken: 'other' }));
  // The player's id at the casino stays the same when the name and the access token change.
  const known = { ...nameless, userId: 'a' };
  assert.equal(open(known), open({ ...known, accessToken: 'other', userName: 'Ana' }));
  assert.notEqual(open(known), open({ ...known, userId: 'b' }));
});

test('the sports window stays open until its page agrees to close', async () => {
  const { home, open } = begin();
  const [sports, dice] = [open(SPORTS), open(DICE)];
  let runs = 0;
  let finish = (_outcome: Promise<void>) => {};
  sports.answerRun = () => {
    runs += 1;
    return new Promise((resolve) => {
      finish = resolve;
    });
  };
  home.notify('close-all-game-windows');
  sports.close();
  await settle();
  assert.deepEqual([home.isClosed, dice.isClosed, sports.isClosed, runs], [false, true, false, 1]);

  finish(Promise.reject(new Error('A copy is under way.')));
  await settle();
  assert.equal(sports.isClosed, false);

  sports.close();
  await settle();
  finish(Promise.resolve());
  await settle();
  assert.deepEqual([sports.isClosed, runs], [true, 2]);
});

test('the application ends with its last window, and keeps the computer awake until then', async () => {
  const { shell, home, open } = begin();
  const dice = open(DICE);
  home.end();
  await settle();
  assert.deepEqual([shell.isAwake, shell.hasQuit], [true, false]);
  dice.end();
  await settle();
  assert.deepEqual([shell.isAwake, shell.hasQuit], [false, true]);
});

test('a second start shows the home window, or opens one when the player has closed it', async () => {
  const { shell, home, open } = begin();
  const dice = open(DICE);
  home.hide();
  shell.activated.emit();
  assert.deepEqual([home.isShown, shell.windows.length], [true, 2]);

  home.end();
  shell.activated.emit();
  assert.deepEqual([dice.isClosed, shell.windows.at(-1)?.url], [false, home.url]);
});

const liveEvents = ({ received }: WindowDouble) =>
  received.filter(({ channel }) => channel === 'originals-wss-event').map(({ payload }) => payload);

test('live events reach every open window in their order and unchanged', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { shell, home, open } = begin();
  home.notify('open-originals-window');
  const [gone, dice] = [open(DICE), open(DICE)];
  gone.end();
  const events = [7, 8].map((id) => ({ type: 'houseBet', payload: { id, iid: `house:${id}` } }));
  for (const event of events) home.notify('originals-wss-event', event);
  t.mock.timers.tick(100);
  assert.deepEqual([home, shell.windows[1]!, dice, gone].map(liveEvents), [events, events, events, []]);
});

test('game windows are told when the last home window stops following the feeds of a player', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const ends: ((home: WindowDouble) => void)[] = [
    (home) => home.end(),
    (home) => home.crashed.emit(),
    (home) => home.navigated.emit(home.url),
    (home) => home.notify('originals-wss-event', { type: 'ended', player: 'ana', payload: null }),
  ];
  for (const end of ends) {
    const { shell, home, open } = begin();
    home.notify('open-originals-window');
    const other = shell.windows[1]!;
    const dice = open(DICE);
    const event = { type: 'alive', player: 'ana', payload: null };
    for (const one of [home, other]) one.notify('originals-wss-event', event);
    end(other);
    t.mock.timers.tick(100);
    assert.deepEqual(liveEvents(dice), [event, event]);
    end(home);
    t.mock.timers.tick(100);
    assert.deepEqual(liveEvents(dice).slice(2), [{ ...event, type: 'ended' }]);
  }
});
