import assert from 'node:assert/strict';
import { test } from 'node:test';
import { StakeBrowserWebSocket } from './bridged-socket.ts';
import { scriptBridge } from './test-bridge.ts';

function openSocket() {
  const socket = new StakeBrowserWebSocket('wss://stake.test/_api/websockets', 'p', 'https://stake.test/');
  const heard: unknown[] = [];
  socket.onopen = ({ type }) => heard.push(type);
  socket.onmessage = ({ data }) => heard.push(data);
  socket.onerror = ({ message }) => heard.push(message);
  socket.onclose = (close) => heard.push(close);
  return { socket, heard, clientId: socket.clientId };
}

test('a socket gets only its own events, and sends only while it is open', () => {
  const { push, asked } = scriptBridge({ 'stake-ws-open': () => true, 'stake-ws-send': () => true });
  const [one, other] = [openSocket(), openSocket()];
  const { socket, clientId, heard } = one;
  socket.send('too early');
  push('stake-ws-event', { clientId, type: 'open' });
  socket.send('now');
  push('stake-ws-event', { clientId, type: 'message', data: 'hello' });
  push('stake-ws-event', { clientId, type: 'close' });
  push('stake-ws-event', { clientId, type: 'message', data: 'too late' });
  socket.send('too late');
  assert.deepEqual(heard, ['open', 'hello', { code: 1006, reason: '', wasClean: false }]);
  assert.deepEqual(other.heard, []);
  assert.deepEqual(
    asked.filter(({ channel }) => channel === 'stake-ws-send').map(({ payload }) => payload),
    [{ clientId, data: 'now' }],
  );
});

test('a socket that its user has closed reports nothing more, not even that it could not open', async () => {
  const { push, asked } = scriptBridge({ 'stake-ws-close': () => true });
  const { socket, clientId, heard } = openSocket();
  socket.close();
  socket.close();
  push('stake-ws-event', { clientId, type: 'close' });
  await new Promise((resolve) => setTimeout(resolve));
  assert.deepEqual(heard, []);
  assert.deepEqual(asked.slice(1), [
    { channel: 'stake-ws-close', payload: { clientId, code: 1000, reason: '' } },
  ]);
});

test('a socket that cannot open reports an error and then a close, both with the reason', async () => {
  scriptBridge({});
  const { socket, heard } = openSocket();
  await new Promise((resolve) => setTimeout(resolve));
  const reason = 'Nobody answers "stake-ws-open".';
  assert.deepEqual(heard, [reason, { code: 1006, reason, wasClean: false }]);
  assert.equal(socket.readyState, StakeBrowserWebSocket.CLOSED);
});
