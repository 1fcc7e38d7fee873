import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ChatChannel, ChatMessage, RainInfo } from './records.ts';

test('each caller gets its own list of chat rooms', () => {
  const rooms = ChatChannel.list();
  rooms.pop();
  assert.equal(ChatChannel.list().length, 23);
  assert.deepEqual({ ...rooms[2] }, { label: 'Challenges 🏆', id: '5d43c7fb-e444-4b0d-aa5e-1e78becd86eb' });
});

test('missing fields of a record have default values', () => {
  const { isRain, rainInfo, timestamp } = new ChatMessage('1', 'ada', 'Hi', 'then');
  assert.deepEqual([isRain, rainInfo, timestamp], [false, null, 'then']);
  assert.deepEqual(Object.values(new RainInfo()), [0, '', 0, 0, '', [], 0, 0]);
});
