import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { openSync } from 'node:fs';
import { test } from 'node:test';

/** Writes a lot after each message, and then reports that it is still running. */
const PROGRAM = `
  import ${JSON.stringify(new URL('output.mjs', import.meta.url).href)};
  process.on('message', () => {
    for (const say of [console.log, console.error, process.emitWarning]) say('x'.repeat(200_000));
    setTimeout(() => process.send('on'), 100);
  });
  process.send('on');`;
const NODE = [process.execPath, '--input-type=module', '--eval', PROGRAM];

const cases: { name: string; command?: string[]; output?: 'pipe' | number; closes?: boolean }[] = [
  { name: 'a closed pipe', closes: true },
];
if (process.platform === 'linux') {
  // Nobody reads the output of `script`, so its terminal soon stands still, as after Ctrl+S.
  const terminal = ['script', '-qc', '"$NODE" --input-type=module --eval "$PROGRAM"', '/dev/null'];
  cases.push(
    { name: 'a full disk', output: openSync('/dev/full', 'w') },
    { name: 'a terminal that stands still', command: terminal },
  );
}

for (const { name, command = NODE, output = 'pipe', closes } of cases) {
  test(`a program goes on when it writes to ${name}`, { timeout: 20_000 }, async (t) => {
    const [program, ...args] = command;
    const env = { ...process.env, NODE: process.execPath, PROGRAM };
    const child = spawn(program!, args, { env, stdio: ['ignore', output, output, 'ipc'] });
    t.after(() => child.kill('SIGKILL'));
    const ended = once(child, 'exit').then(() => assert.fail('The program has ended.'));
    await Promise.race([once(child, 'message'), ended]);
    if (closes) for (const stream of [child.stdout, child.stderr]) stream?.destroy();
    for (let i = 0; i < 3; i++) {
      child.send('speak');
      await Promise.race([once(child, 'message'), ended]);
    }
    ended.catch(() => {});
  });
}
