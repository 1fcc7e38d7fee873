import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageMessages } from '../common/messages.ts';
import { createPageBridge } from './page-bridge.ts';

test('the bridge passes only listed channels, keeps one listener for each, and loads no module', () => {
  const told: unknown[] = [];
  const log: string[] = [];
  const listeners = new Map<string, Set<(message: never) => void>>();
  const page = {
    notify: (channel: string, payload: unknown) => told.push([channel, payload]),
    listen(channel: string, listener: (message: never) => void) {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      return () => listeners.get(channel)?.delete(listener);
    },
  };
  const bridge = createPageBridge(page as unknown as PageMessages, (line) => log.push(line));
  const { send, on, receive } = bridge.messages;

  send('open-originals-window');
  send('stake-request', { apiUrl: 'https://stake.test' });
  assert.deepEqual(told, [['open-originals-window', undefined]]);

  const heard: unknown[] = [];
  on('originals-wss-event', () => heard.push('replaced'));
  on('originals-wss-event', (event, message) => heard.push(event, message));
  on('originals-game-params', () => heard.push('not for on'));
  for (const listener of listeners.get('originals-wss-event') ?? []) listener('news' as never);
  receive('originals-wss-event', (message) => heard.push(message));
  for (const listener of listeners.get('originals-wss-event') ?? []) listener('more' as never);
  assert.deepEqual(heard, [{ channel: 'originals-wss-event' }, 'news', 'more']);

  assert.deepEqual([...listeners.keys()], ['originals-wss-event']);
  assert.deepEqual(
    log.filter((line) => line.startsWith('Canal no permitido')),
    ['Canal no permitido: stake-request', 'Canal no permitido: originals-game-params'],
  );
  assert.equal(bridge.loadModule('shell'), null);
});
