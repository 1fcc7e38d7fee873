/*
 * Feeds log entries to the script console in a real page and reads back the lines, panels and
 * scroll position that result. One console is created before the tests and shared by them. The
 * write helper clears it first, while later appends in a test build on what is already there. The
 * console may show entries some time after append returns, so the helpers wait 100 ms before they
 * look.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';
import type { Json } from '../../src/common/json.ts';
import type { ScriptConsole } from '../../src/window/code/editor/console.ts';

declare global {
  var output: ScriptConsole;
}

let page: ViewHandle;
// The fixed height of 300 px makes the console overflow with enough lines, which the scroll test
// depends on.
before(async () => {
  page = await openPage({
    html: '<main></main>',
    styles: ['code.css'],
    script: `
      import { createConsole } from './src/window/code/editor/console.ts';
      globalThis.output = createConsole();
      document.querySelector('main').append(output.element);
      output.element.style.height = '300px';
      output.show(true);`,
  });
});
after(closeBrowser);

/** Returns the lines that the console shows for these entries. */
async function write(entries: Json): Promise<readonly string[]> {
  // Clearing, appending and waiting happen in one call to the page, so the result holds nothing of
  // an earlier test.
  return page.run(async (given) => {
    output.clear();
    output.append(given);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return [...output.element.children].map((line) => line.textContent ?? '');
  }, entries);
}

test('log entries of any type become readable lines', async () => {
  assert.deepEqual(await write([]), []);
  // The notice is not a line: the console has no child elements at this point.
  assert.equal(await page.text('.vorn-code-console'), 'No messages yet.');
  // An object with a level and args becomes its args joined by spaces. A key with a space in it
  // makes no panel, so that entry is printed as JSON. A text of 3000 characters is cut to 2048,
  // and the line break comes on top.
  const cases: [entry: Json, line: string][] = [
    ['a text', 'a text\n'],
    [{ level: 'error', args: ['won', 2, { x: 1 }, null] }, 'won 2 {"x":1} null\n'],
    [
      { key: 'two words', rows: [{ text: 'no panel' }] },
      '{"key":"two words","rows":[{"text":"no panel"}]}\n',
    ],
    [{ args: ['x'.repeat(3000)] }, `${'x'.repeat(2048)}\n`],
  ];
  assert.deepEqual(
    await write(cases.map(([entry]) => entry)),
    cases.map(([, line]) => line),
  );
  // Of 60 entries in one append, only the last 50 are shown: 0 to 9 are dropped, and the first
  // line is 10.
  assert.equal((await write(Array.from({ length: 60 }, (_, i) => i)))[0], '10\n');
});

test('a panel is updated in its place, and only the latest lines and panels are kept', async () => {
  // The progress starts at -1, so the first three rows cover a value below the range, its start
  // and its end.
  const rows = (count: number) =>
    Array.from({ length: count }, (_, i) => ({ text: `row ${i}`, progress: i - 1 }));
  await write([{ key: 'p', rows: rows(40) }, 'after']);
  // Describes each child as its panel key and its number of child elements. A plain line has no
  // key and only text, so it reads "undefined:0".
  const state = () =>
    page.run(() =>
      [...output.element.children].map(
        (line) => `${(line as HTMLElement).dataset.logKey}:${line.children.length}`,
      ),
    );
  // A panel keeps at most 32 of its 40 rows.
  assert.deepEqual(await state(), ['p:32', 'undefined:0']);
  // Unlike write, this does not clear the console, so the existing panel can be updated.
  const append = (entries: Json) =>
    page.run(async (given) => {
      output.append(given);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }, entries);
  // The same key replaces the rows, 3 and 1 more, while the panel stays above the line "after".
  await append([{ key: 'p', rows: [...rows(3), { text: 'plain', progress: '1', color: 'red' }] }]);
  assert.deepEqual(await state(), ['p:4', 'undefined:0']);
  const bars = await page.run(() =>
    [...output.element.querySelectorAll<HTMLElement>('.vorn-code-console-progress')].map((track) =>
      track.hidden ? 'none' : (track.firstElementChild as HTMLElement).style.width,
    ),
  );
  // Progress -1 is raised to 0%, and 1 fills the bar. The text '1' is not a number, so that row
  // shows no bar.
  assert.deepEqual(bars, ['0%', '0%', '100%', 'none']);

  // Sent in portions of 50, because a single append shows no more than that. The 250 lines exceed
  // the 200 that are kept.
  for (let i = 0; i < 5; i++) await append(Array.from({ length: 50 }, (_, line) => `${i}-${line}`));
  // Sixteen new panels fill the limit for panels, which is counted apart from the lines, and push
  // out the older panel p.
  await append(Array.from({ length: 16 }, (_, panel) => ({ key: `q${panel}`, rows: rows(1) })));
  const kept = await state();
  assert.equal(kept.filter((line) => line === 'undefined:0').length, 200);
  assert.equal(kept.filter((line) => line !== 'undefined:0').length, 16);
  assert.ok(!kept.includes('p:4'));
});

test('the console scrolls to new lines, unless the player has scrolled up', async () => {
  // Returns the distance in pixels between the visible part and the end of the content. Null
  // stands for leaving the scroll position as it is.
  const place = (scrollTo?: number) =>
    page.run(async (top) => {
      const { element } = output;
      if (top !== null) element.scrollTop = top;
      output.append(['one more']);
      await new Promise((resolve) => setTimeout(resolve, 100));
      return Math.round(element.scrollHeight - element.scrollTop - element.clientHeight);
    }, scrollTo ?? null);
  await write(Array.from({ length: 50 }, (_, i) => i));
  // Less than 2 rather than exactly 0, since scroll positions can be fractions of a pixel.
  assert.ok((await place()) < 2);
  assert.ok((await place(0)) > 100);
  assert.equal(await page.run(() => output.element.scrollTop), 0);
});
