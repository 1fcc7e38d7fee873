import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { type Playing, startPlaying } from '../practice/application.ts';
import type { PageHandle } from '../practice/page-handle.ts';
import { until } from '../practice/until.ts';
import type { ManualClock } from '../src/common/clock.ts';
import type { HouseBets } from '../src/window/casino/house-bets.ts';
import type { SocketSupervisor } from '../src/window/casino/socket-supervisor.ts';

let play: Playing;
let page: PageHandle;

before(async () => {
  play = await startPlaying({ hasBlankPages: true });
  page = await play.openGame('dice');
  await page.window.run(`() => {${await bundleClients()}}`);
});
after(() => play.stop());

declare global {
  var Feed: typeof HouseBets;
  var Supervisor: typeof SocketSupervisor;
  var TestClock: typeof ManualClock;
  var connections: number;
  var live: SocketSupervisor;
  var time: ManualClock;
  var heard: string[];
  var missing: string[];
  var settled: string[];
  var isBetting: boolean;
}

/** Bundles the casino clients into one script, for a page that has no scripts. */
async function bundleClients(): Promise<string> {
  const contents = `
    import { publishCasinoClients } from './src/window/casino/publish.ts';
    import { ManualClock as TestClock } from './src/common/clock.ts';
    import { HouseBets as Feed } from './src/window/casino/house-bets.ts';
    import { SocketSupervisor as Supervisor } from './src/window/casino/socket-supervisor.ts';
    publishCasinoClients();
    Object.assign(globalThis, { Feed, Supervisor, TestClock });`;
  const resolveDir = fileURLToPath(new URL('..', import.meta.url));
  const { outputFiles } = await build({
    stdin: { contents, resolveDir, loader: 'ts' },
    bundle: true,
    format: 'iife',
    write: false,
  });
  return outputFiles[0]!.text;
}

test('a connection that breaks after some time reconnects at once and follows the feeds again', async () => {
  const { simulator } = play;
  // No time passes for the page unless the test says so.
  await page.run(
    (url, accessToken) => {
      const clock = new TestClock();
      const createSocket = () => new WebSocketService(accessToken, '', '', url, clock);
      const ignore = () => {};
      const onGap = () => {
        globalThis.connections += 1;
      };
      Object.assign(globalThis, { connections: 0, time: clock });
      globalThis.live = new Supervisor({ onHouseBet: ignore, onBalance: ignore, onGap, createSocket, clock });
    },
    `${simulator.url}/_api/graphql`,
    simulator.account.token,
  );
  for (const [before, code] of [undefined, 1012].entries()) {
    await page.waitFor((count) => connections > count, before);
    await page.run(() => time.pass(12_000));
    simulator.dropSockets(code);
  }
  await page.waitFor(() => connections === 3);
  await until(() => simulator.listeners('houseBets') === 1, 'The house bets are not followed.');
  await page.run(() => live.stop());
});

test('when a busy socket breaks twenty times, each house bet arrives once or is reported missing', async () => {
  const { simulator } = play;
  await page.run(
    (origin, accessToken) => {
      // This clock runs 20 times faster, so that a reconnection takes a quarter of a second.
      const clock = {
        now: () => Date.now() * 20,
        after(ms: number, task: () => void) {
          const timer = setTimeout(task, ms / 20);
          return () => clearTimeout(timer);
        },
      };
      Object.assign(globalThis, { heard: [], missing: [], settled: [], isBetting: true });
      const feed = new Feed(clock);
      const service = new WebSocketService(accessToken, '', '', `${origin}/_api/graphql`, clock);
      service.on('houseBet', (entry) => {
        heard.push(entry.betId);
        feed.hear(entry);
      });
      service.connectAsync('main', '', true);
      service.subscribeToHouseBets();

      const bet = async () => {
        const identifier = crypto.randomUUID();
        const response = await stakeFetch(`${origin}/_api/casino/dice/roll`, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json', 'x-access-token': accessToken },
          body: JSON.stringify({
            target: 50.5,
            condition: 'above',
            amount: 0.001,
            currency: 'usdt',
            identifier,
          }),
        });
        const { diceRoll } = (await response.json()) as { diceRoll: { id: string } };
        settled.push(diceRoll.id);
        void feed.wait(diceRoll.id).then((entry) => entry ?? missing.push(diceRoll.id));
      };
      const loop = async () => {
        while (isBetting) await bet();
      };
      for (let lane = 0; lane < 4; lane++) loop();
    },
    simulator.url,
    simulator.account.token,
  );

  for (let drops = 0; drops < 20; drops++) {
    const before = await page.run(() => heard.length);
    await page.waitFor((count) => heard.length > count, before);
    simulator.dropSockets(drops % 2 ? undefined : 1012);
  }
  await page.run(() => {
    globalThis.isBetting = false;
  });
  await page.waitFor(() => settled.every((id) => heard.includes(id) || missing.includes(id)));

  const seen = await page.run(() => ({ heard, missing, settled }));
  const booked = simulator.ledger.bets.map(({ id }) => id);
  assert.deepEqual(new Set(seen.settled), new Set(booked));
  assert.equal(new Set(seen.heard).size, seen.heard.length);
  assert.ok(seen.missing.length > 0, 'Twenty gaps must have swallowed something.');
  assert.deepEqual(
    seen.heard.filter((id) => seen.missing.includes(id)),
    [],
  );
});

test('the access token is not sent to another host, even with a similar name', async () => {
  const foreign = 'https://stake.elsewhere.practice.test/_api/graphql';
  const fates = await page.run(async (url) => {
    const service = new HttpService('secret', '', '', url);
    const requests = [
      service.sendGraphQLRequestAsync(url, { query: '{ user { id } }' }),
      service.sendPostRequestAsync(url, []),
      stakeFetch(url, { headers: { 'x-access-token': 'secret' } }),
    ];
    const failures = await Promise.allSettled(requests);
    return failures.map((one) => one.status === 'rejected' && one.reason.vornRequestNotSent);
  }, foreign);
  assert.deepEqual(fates, [true, true, true]);
  assert.ok(play.simulator.requests.every(({ host }) => host === play.simulator.host));
});

test('a chat message that may have arrived is not sent again; a refused one is', async () => {
  const { simulator } = play;
  const send = (url: string, accessToken: string) =>
    new HttpService(accessToken, '', '', url).sendChatMessageAsync('room', 'casino:17').then(
      () => 'sent',
      ({ message }) => message as string,
    );
  const sent = () => simulator.requests.filter(({ body }) => body.includes('SendMessage')).length;
  const address = [`${simulator.url}/_api/graphql`, simulator.account.token] as const;

  simulator.misbehave({ on: 'SendMessage', answer: 502, booked: true });
  assert.deepEqual([await page.run(send, ...address), sent()], ['HTTP error! status: 502', 1]);
  simulator.misbehave({ on: 'SendMessage', answer: 403 });
  assert.deepEqual([await page.run(send, ...address), sent()], ['sent', 3]);
});
