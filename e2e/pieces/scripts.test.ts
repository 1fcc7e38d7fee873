/*
 * Runs hostile and harmless scripts through a script session in the page and checks how they end:
 * with which message, at which line, and whether the page could still react meanwhile. The page
 * script starts the session, submits and records one won bet so that onBet callbacks run, waits
 * until the session is idle and reads its error. During the run, a timer measures how long the
 * page stands still, and a real click on a button is counted. The tests share one page, so a
 * script that harmed it would also spoil the runs after it.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';
import type { ScriptSession } from '../../src/common/scripts/session.ts';

after(closeBrowser);

/**
 * What is left of a run once its session is idle. An empty message means that the script ended
 * without an error.
 */
interface Ended {
  readonly seconds: number;
  readonly message: string;
  readonly line: number | null;
  /** The longest time for which the page did nothing, in ms. */
  readonly pause: number;
  readonly clicks: number;
}

declare global {
  var runScript: (source: string) => Promise<{ readonly session: ScriptSession; readonly ended: Ended }>;
  var clicks: number;
}

let page: ViewHandle;

// A timer beats every 10 ms, and the longest gap between two beats is the pause. An error thrown
// while starting or recording is passed to session.fail, so it is read from the status like one
// that the session found itself.
before(async () => {
  page = await openPage({
    html: '<button id="count">Count</button>',
    script: `
      import { ScriptSession } from './src/common/scripts/session.ts';
      import { startScript } from './src/window/code/engine/client.ts';

      globalThis.clicks = 0;
      document.getElementById('count').onclick = () => { clicks += 1; };
      let lastBeat = performance.now();
      let pause = 0;
      setInterval(() => {
        pause = Math.max(pause, performance.now() - lastBeat);
        lastBeat = performance.now();
      }, 10);

      const page = { currency: 'btc', currencyPrecision: 8, username: 'tester' };
      globalThis.runScript = async (source) => {
        const session = new ScriptSession({
          game: 'dice',
          getContext: () => page,
          getMoneyContext: () => ({ selectedCurrency: 'btc' }),
          runtimeFactory: (text, context) => startScript({ source: text, filename: 'dice.js' }, context),
        });
        const begun = performance.now();
        clicks = pause = 0;
        try {
          await session.start(source);
          session.submit('1');
          await session.record(
            { id: 'a', active: false, game: 'dice', currency: 'btc', amount: 1, payout: 2, payoutMultiplier: 2 },
            { submissionId: '1' },
          );
        } catch (error) {
          session.fail(error);
        }
        await session.whenIdle();
        const seconds = (performance.now() - begun) / 1000;
        const { message = '', line = null } = session.getStatus().error ?? {};
        return { session, ended: { seconds, message, line, pause, clicks } };
      };`,
  });
});

async function run(source: string): Promise<Ended> {
  // Not awaited yet: the click below has to arrive while the script is being run. runScript sets
  // the click count to 0 before its first await, so the click is counted after the reset.
  const ended = page.run(async (text) => (await runScript(text)).ended, source);
  await page.click('#count');
  return ended;
}

const asScript = (onBet: string) => `gameName = 'dice';\nbetSize = 0.001;\nbot.onBet(${onBet});`;

/** A slow computer has no time to fill the memory. */
const HOARDING = /needs more memory|without coming to an end/;

/**
 * The lines are the ones accepted for the error. Null stands for an error without a line, as when
 * the engine does not answer or a promise stays open. Two entries mean that either outcome may
 * occur, depending on where the limit strikes.
 */
const HOSTILE: [what: string, source: string, message: RegExp, lines: (number | null)[]][] = [
  ['an endless loop', 'betSize = 1;\n\nwhile (true) {}', /without coming to an end/, [3]],
  ['an endless loop in a callback', asScript('() => {\n  for (;;);\n}'), /without coming to an end/, [4]],
  ['endless recursion', 'function again() {\n  return again() + 1;\n}\nagain();', /calls itself/, [2]],
  [
    'a memory bomb',
    "const hoard = [];\nwhile (true) hoard.push('x'.repeat(1e5) + hoard.length);",
    HOARDING,
    [2],
  ],
  ['many small objects', 'const hoard = [];\nwhile (true) hoard.push({});', HOARDING, [null, 2]],
  ['a slow built-in', '"a".repeat(2e6).includes("a".repeat(1e6) + "b");', /did not answer/, [null]],
  // The time limit may end this script inside a promise or between two. Only the first has a line.
  [
    'endless promises',
    asScript('async () => { for (;;) await null; }'),
    /without coming to an end/,
    [null, 3],
  ],
  ['a promise that never resolves', asScript('() => new Promise(() => {})'), /waits for a promise/, [null]],
  [
    '100,000 log lines',
    asScript('() => {\n  for (let i = 0; i < 1e5; i++) log(i);\n}'),
    /at most 1000 lines/,
    [4],
  ],
];

test('a hostile script is ended with a reason, and the page stays responsive', async (t) => {
  for (const [what, source, message, lines] of HOSTILE) {
    // Up to three more runs, but only while the message is a different one. A wrong line or a long
    // pause is not tried again.
    let ended = await run(source);
    // On a busy machine, the engine may be ended from outside before it can give the reason.
    for (let tries = 0; tries < 3 && !message.test(ended.message); tries++) ended = await run(source);
    t.diagnostic(
      `${what}: ${ended.seconds.toFixed(2)} s, the page paused ${Math.round(ended.pause)} ms at most`,
    );
    assert.match(ended.message, message, what);
    assert.ok(lines.includes(ended.line), `${what}: line ${ended.line}`);
    // These limits are for a busy machine. On a calm one, it takes up to 3 s, with a very short pause.
    assert.ok(ended.seconds < 15, `${what} took ${ended.seconds} s`);
    assert.ok(ended.pause < 1500, `${what} held the page for ${ended.pause} ms`);
    // Exactly one click was handled, so the page took input during or right after the run.
    assert.equal(ended.clicks, 1, what);
    // A harmless script must work directly afterwards, which shows that the ended one left nothing
    // behind that blocks the next.
    assert.equal((await run(asScript('() => {}'))).message, '', `the script after ${what}`);
  }
});

test('a script cannot reach the page, its worker or the network', async () => {
  const outside = [
    'fetch',
    'process',
    'require',
    'window',
    'self',
    'document',
    'importScripts',
    'postMessage',
  ];
  const names = [
    ...outside,
    'XMLHttpRequest',
    'WebSocket',
    'Worker',
    'setTimeout',
    'vornMessages',
    'console',
  ];
  // Builds source text for the script to evaluate. The "in" operator also finds inherited names,
  // so globals that sit on a prototype are noticed too.
  const spy = (place: string) => `${JSON.stringify(names)}.filter((name) => name in ${place}).join()`;
  // The constructor of a value's constructor is Function, and a function made with it returns the
  // global object of the realm that the value comes from. The script does this for values handed
  // to it and compares each global with its own. It throws the result, because the error message
  // is what the test gets to see.
  const { message } = await run(
    asScript(`(bet) => {
      const handedIn = [bet, bet.state, bot, bot.onBet, money, money.fiat, log, lastBet, shuffle([1])];
      const globals = handedIn.map((value) => value.constructor.constructor('return this')());
      const found = [globalThis, ...globals].map((place) => ${spy('place')}).join('');
      throw new Error('found: ' + found + globals.every((place) => place === globalThis));
    }`),
  );
  // No name was found before "true", and the handed-in values belong to the same realm as the
  // script.
  assert.equal(message, 'found: true');
  // betSize is set only if the import succeeds, so the complaint about the amount shows that it
  // did not.
  assert.match((await run('import("./script-engine.js").then(() => { betSize = 1 });')).message, /amount/);
});
