// What the road through the application costs a casino request, and whether ten windows keep their pace.
// node --import tsx bench/road.ts
import { type Playing, startPlaying } from '../e2e/application.ts';
import type { Json } from '../src/common/json.ts';
import type { PageMessages } from '../src/common/messages.ts';
import { quantile } from './figures.ts';

declare const vornMessages: PageMessages;

interface Query {
  readonly url: string;
  readonly token: string;
  readonly body: string;
}

/** Runs in the casino page: times of requests that it sends itself, in ms. */
async function sendDirectly({ url, token, body }: Query, count: number): Promise<number[]> {
  const times: number[] = [];
  const headers = { 'Content-Type': 'application/json', 'x-access-token': token };
  for (let i = 0; i < count; i++) {
    const start = performance.now();
    await (await fetch(url, { method: 'POST', headers, body })).text();
    times.push(performance.now() - start);
  }
  return times;
}

/** Runs in a game window: the same requests, one after the other or at a fixed pace; a lost one is Infinity. */
async function sendThroughMain(
  { url, token, body }: Query,
  count: number,
  paceMs: number,
): Promise<number[]> {
  const headers = { 'Content-Type': 'application/json', 'x-access-token': token };
  const send = async () => {
    const start = performance.now();
    const options = { method: 'POST', headers, body };
    const reply = await vornMessages.request('stake-request', { apiUrl: url, options }).catch(() => null);
    return reply?.ok ? performance.now() - start : Number.POSITIVE_INFINITY;
  };
  const times: (number | Promise<number>)[] = [];
  for (let i = 0; i < count; i++) {
    times.push(paceMs ? send() : await send());
    if (paceMs) await new Promise((resolve) => setTimeout(resolve, paceMs));
  }
  return Promise.all(times);
}

const inPage = (call: unknown) =>
  `(...args) => { const __name = (named) => named; return (${call})(...args); }`;
const figures = (times: readonly number[]) =>
  `median ${quantile(times, 0.5).toFixed(1)} ms, p99 ${quantile(times, 0.99).toFixed(1)} ms`;

async function compareRoads({ casinoPages, openGame }: Playing, query: Query & Json): Promise<void> {
  const { window } = await openGame('dice');
  const [direct, through]: [number[], number[]] = [[], []];
  // In turns, so that whatever else the machine does slows both alike.
  for (let round = 0; round < 10; round++) {
    through.push(...(await window.run<number[]>(inPage(sendThroughMain), query, 100, 0)));
    direct.push(...(await casinoPages[0]!.run<number[]>(inPage(sendDirectly), query, 100)));
  }
  const ratio = quantile(through, 0.5) / quantile(direct, 0.5);
  console.log(`In the casino page:   ${figures(direct)}`);
  console.log(`From a game window:   ${figures(through)}, ${ratio.toFixed(2)} times the direct way`);
}

async function playInTenWindows({ openGame }: Playing, query: Query & Json): Promise<void> {
  const pages = await Promise.all(Array.from({ length: 10 }, () => openGame('dice')));
  // The browser is still busy with the windows themselves.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const runs = pages.map(({ window }) => window.run<number[]>(inPage(sendThroughMain), query, 300, 100));
  // What is infinite in the page arrives as null.
  const times = (await Promise.all(runs)).flat().map((time) => time ?? Number.POSITIVE_INFINITY);
  const lost = times.filter((time) => !Number.isFinite(time)).length;
  console.log(`Ten windows for 30 s: ${figures(times)}, ${lost} of ${times.length} lost`);
}

const play = await startPlaying({ hasBlankPages: true });
const query = {
  url: `${play.simulator.url}/_api/graphql`,
  token: play.simulator.account.token,
  body: JSON.stringify({ operationName: 'UserBalances', query: 'query UserBalances { user { id } }' }),
};
await compareRoads(play, query);
await playInTenWindows(play, query);
await play.stop();
