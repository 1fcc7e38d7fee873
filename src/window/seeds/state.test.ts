import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageMessages } from '../../common/messages.ts';
import type { SeedCommand, SeedReply, SeedSnapshot, SeedStateUpdate } from '../../common/seeds.ts';
import { createSeedState } from './state.ts';

const snapshot = (pending: number): SeedSnapshot => ({
  ready: true,
  pending,
  active: 0,
  resetPending: false,
  error: null,
});

function setUp() {
  const sent: SeedCommand[] = [];
  let push: (update: SeedStateUpdate) => void = () => {};
  const main = {
    answer: (command: SeedCommand): SeedReply | Promise<SeedReply> =>
      command.op === 'reserve' ? { leaseId: command.request.requestId } : snapshot(sent.length),
  };
  const messages = {
    request: async (_channel: string, command: SeedCommand) => {
      sent.push(command);
      return main.answer(command);
    },
    listen: (_channel: string, listener: typeof push) => {
      push = listener;
      return () => {
        push = () => {};
      };
    },
  } as unknown as PageMessages;
  let ids = 0;
  const state = createSeedState(messages, () => `binding ${++ids}`);
  const ops = () => sent.splice(0).map(({ op }) => op);
  return { state, main, sent, ops, push: (update: SeedStateUpdate) => push(update) };
}

const notBound = () => Object.assign(new Error('Bind an account.'), { code: 'SEED_NOT_BOUND' });
const ann = { apiUrl: 'https://stake.test/_api/graphql', accessToken: 'ann' };

test('each login has one binding, and updates for another binding are ignored', async () => {
  const { state, ops, push } = setUp();
  await assert.rejects(state.reset(), /Bind an account before using seed state\./);
  const [first, second] = await Promise.all([state.bind(ann), state.bind({ ...ann })]);
  assert.equal(first, second);
  assert.deepEqual(ops(), ['bind']);

  const heard: number[] = [];
  state.subscribe(() => {
    throw new Error('not my day');
  });
  state.subscribe(({ pending }) => heard.push(pending));
  push({ bindingId: 'binding 1', snapshot: snapshot(5) });
  const rebound = state.bind({ ...ann, accessToken: 'bob' });
  assert.equal(state.get().ready, false);
  push({ bindingId: 'binding 1', snapshot: snapshot(6) });
  push({ bindingId: null, snapshot: snapshot(7) });
  await rebound;
  assert.deepEqual(heard, [5, 0, 1]);
});

test('a binding that failed fails every operation until another login binds', async () => {
  const { state, main, ops } = setUp();
  const { answer } = main;
  main.answer = () => Promise.reject(new Error('Too many seed accounts are open.'));
  await assert.rejects(state.bind(ann), /Too many/);
  await assert.rejects(state.bind(ann), /Too many/);
  await assert.rejects(state.reserve({ requestId: 'r1', game: 'dice' }), /Too many/);
  assert.deepEqual([state.get().ready, state.get().error], [false, 'Too many seed accounts are open.']);
  assert.deepEqual(ops(), ['bind']);
  main.answer = answer;
  assert.equal((await state.bind({ ...ann, accessToken: 'bob' })).ready, true);
});

test('if the main process has lost the binding, the page binds again once for its current login', async () => {
  const { state, main, ops } = setUp();
  const { answer } = main;
  await state.bind(ann);
  ops();
  main.answer = (command) => {
    main.answer = answer;
    return command.op === 'reserve' ? Promise.reject(notBound()) : answer(command);
  };
  await state.reserve({ requestId: 'r1', game: 'dice' });
  assert.deepEqual(ops(), ['reserve', 'bind', 'reserve']);

  main.answer = () => Promise.reject(notBound());
  const late = state.reset();
  await state.bind({ ...ann, accessToken: 'bob' }).catch(() => {});
  await assert.rejects(late, { code: 'SEED_NOT_BOUND' });
});

test('at its end, the page releases its binding and refuses further operations', async () => {
  const { state, ops, push } = setUp();
  await state.bind(ann);
  state.dispose();
  state.dispose();
  push({ bindingId: 'binding 1', snapshot: snapshot(9) });
  await assert.rejects(state.reset(), /The seed client has ended\./);
  await assert.rejects(state.bind(ann), /The seed client has ended\./);
  assert.deepEqual([ops(), state.get().pending], [['bind', 'dispose'], 1]);
});
