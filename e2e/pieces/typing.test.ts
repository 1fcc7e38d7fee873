/*
 * Types, pastes and composes into a number field in a real browser and checks which numbers the
 * program gets. The field keeps two things apart: the text that it shows, and the number that it
 * stands for, which the program may change while the player is typing. Each change event adds the
 * number at that moment to the commits, with "no number" for a text that is none. The tests share
 * one page, and a reset before each puts the field back to 10. Input that page.press cannot make,
 * such as a composition, goes through the debugging session of the browser.
 */
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { closeBrowser, openPage, type ViewHandle } from '../../practice/harness.ts';

declare global {
  /** The number field, as the program uses it. */
  var field: { commits: string[]; write(text: string): void; standsFor(): string };
}

let page: ViewHandle;
// The limits 0 and 5000 given here are the ones that the refusal messages further down depend on.
before(async () => {
  page = await openPage({
    html: `<div class="game-field" id="field"></div><button id="elsewhere">Elsewhere</button>
      <textarea id="script"></textarea>`,
    script: `
      import { numberInput } from './src/window/games/kit/controls/fields.ts';
      import { typedText, writeField } from './src/window/typing.ts';
      const input = numberInput({ id: 'amount', value: 10, min: 0, max: 5000 });
      document.querySelector('#field').append(input);
      input.addEventListener('change', () => field.commits.push(typedText(input)));
      const write = (text) => writeField(input, text);
      globalThis.field = { commits: [], write, standsFor: () => typedText(input) };`,
  });
});
// The order matters. The click ends an entry that the last test left open, because a number
// written during an entry is not shown. The commits are emptied last, since that click may add
// one.
beforeEach(async () => {
  await page.click('#elsewhere');
  await page.run(() => {
    field.write('10');
    field.commits.length = 0;
  });
});
after(closeBrowser);

const selectAll = async () => {
  await page.click('#amount');
  await page.run(() => document.querySelector<HTMLInputElement>('#amount')!.select());
};
/**
 * Sends the characters one by one, so the field sees each unfinished text in between.
 */
const press = async (keys: string) => {
  for (const key of keys) await page.press(key);
};
const shown = () => page.run(() => document.querySelector<HTMLInputElement>('#amount')!.value);
const commits = () => page.run(() => field.commits);
/**
 * The number that counts for the program, which can differ from the text that shown returns.
 */
const standsFor = () => page.run(() => field.standsFor());

// A typed comma is a decimal point. The text is not tidied further, so ",5" stays ".5".
for (const [typed, value] of [
  ['0,5', '0.5'],
  ['0.5', '0.5'],
  [',5', '.5'],
]) {
  test(`"${typed}" is ${Number(value)}`, async () => {
    await selectAll();
    await press(typed!);
    await page.press('Enter');
    assert.deepEqual(await commits(), [value]);
  });
}

// In a paste, commas and points can also group digits. With both present, the last one is the
// decimal point, and a repeated comma can only group. "1,000" could be 1 or 1000, so it is refused
// rather than guessed.
for (const [pasted, value] of [
  ['0,00005', '0.00005'],
  ['1,234.5', '1234.5'],
  ['1.234,5', '1234.5'],
  ['1,000,000', '1000000'],
  ['1,000', 'no number'],
  ['1.5.3', 'no number'],
]) {
  test(`a pasted "${pasted}" is ${value}`, async () => {
    await page.type('#amount', pasted!);
    await page.click('#elsewhere');
    assert.deepEqual(await commits(), [value]);
  });
}

// The text takes the place of the last characters of 25.75. With 4 selected, only the 2 stays and
// 1.5 makes 21.5; with 5, the whole number is replaced. With none selected, 2.5 is added at the
// end, and the second point makes it no number.
for (const [text, selected, value] of [
  ['2.5', 0, 'no number'],
  ['25.75', 0, 'no number'],
  ['1.5', 4, '21.5'],
  ['2.5', 5, '2.5'],
] as const) {
  for (const isComposed of [false, true]) {
    const how = isComposed ? 'composed' : 'pasted';
    test(`"${text}", ${how} over the last ${selected} characters of 25.75, is ${value}`, async () => {
      const { session } = await page.window.page.attached;
      await selectAll();
      await press('25.75');
      await page.run((count) => {
        // Typing left the caret at the end, so the selection grows backwards from there, one
        // character at a time.
        for (let i = 0; i < count; i++) getSelection()!.modify('extend', 'backward', 'character');
      }, selected);
      if (isComposed) {
        // Only opens the composition. The insertion below ends it with the same text.
        await session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
      }
      await session.send('Input.insertText', { text });
      await page.press('Enter');
      assert.deepEqual(await commits(), [value]);
    });
  }
}

test('another number can replace 1.5 in a browser that shows it as "1,5"', async () => {
  const { session } = await page.window.page.attached;
  await page.run(() => field.write('1.5'));
  await selectAll();
  // The browser of the tests may know no language but English.
  await page.run(() => {
    const own = window.getSelection;
    // Pretends once that the selected text reads "1,5". The replacement puts the real function
    // back on its first call, so later calls are not affected.
    window.getSelection = () => {
      window.getSelection = own;
      return '1,5' as unknown as Selection;
    };
  });
  await session.send('Input.insertText', { text: '2.5' });
  await page.press('Enter');
  assert.deepEqual(await commits(), ['2.5']);
});

// Full stops and digits of other scripts are turned into plain ones. Grouping commas are accepted
// in a paste but not when typed, where the first one already counts as the point. The ½ and the ²
// are dropped, which leaves 1.
for (const [keys, value] of [
  ['0。5', '0.5'],
  ['０．５', '0.5'],
  ['٠٫٥', '0.5'],
  ['1,000,000', 'no number'],
  ['1.5.3', 'no number'],
  ['½1²', '1'],
]) {
  test(`"${keys}", typed key by key, ${value === 'no number' ? 'is refused' : `is ${value}`}`, async () => {
    const { session } = await page.window.page.attached;
    await selectAll();
    for (const text of keys!) await session.send('Input.insertText', { text });
    await page.press('Enter');
    assert.deepEqual(await commits(), [value]);
  });
}

// The composed text lands between digits that are typed normally: 10, then the text, then 5. The
// empty text stands for a composition that is given up, so 10 and 5 simply make 105.
for (const [text, value] of [
  ['。', '10.5'],
  ['0。', 'no number'],
  ['０．', '100.5'],
  ['', '105'],
]) {
  test(`"${text}", composed after 10 and before 5, makes ${value}`, async () => {
    const { session } = await page.window.page.attached;
    await selectAll();
    await press('10');
    // The composition first holds another letter and is then changed, as happens while a player
    // chooses a character. Nothing of the "d" may remain.
    for (const composed of ['d', text!]) {
      await session.send('Input.imeSetComposition', { text: composed, selectionStart: 0, selectionEnd: 0 });
    }
    // An empty composition has already ended with the step above, so there is nothing to insert.
    if (text) await session.send('Input.insertText', { text });
    await press('5');
    await page.press('Enter');
    assert.deepEqual(await commits(), [value]);
  });
}

// What the player sees is read by selecting it and turning the selection into text.
test('a point without digits behind it goes when the player leaves the field, a refused text stays', async () => {
  for (const [keys, left] of [
    ['1.', '1'],
    ['1.-', '1.-'],
  ]) {
    await selectAll();
    await press(keys!);
    await page.press('Enter');
    await selectAll();
    // The value of the field has no such point even while the player sees it.
    assert.equal(await page.run(() => String(getSelection())), left);
  }
});

test('a number counts when it is whole, and a run writes nothing below the hands of the player', async () => {
  await selectAll();
  // The player is in the field, so the number counts at once but is not shown.
  await page.run(() => field.write('20'));
  assert.equal(await shown(), '10');
  assert.equal(await standsFor(), '20');
  await press('2');
  // Written between the two digits of the player, so it must neither disturb the text nor be lost.
  // Until Enter, the field stands for 40 and not for the half-typed number.
  await page.run(() => field.write('40'));
  await press('5');
  assert.equal(await standsFor(), '40');
  assert.deepEqual(await commits(), []);
  await page.press('Enter');
  assert.deepEqual(await commits(), ['25']);
  // Enter has ended the entry, so a written number is shown again although the field still has the
  // focus.
  await page.run(() => field.write('50'));
  assert.equal(await shown(), '50');
});

test('scrolling over a field in which the player is leaves its number alone', async () => {
  await selectAll();
  const { session } = await page.window.page.attached;
  const place = await page.run(() => {
    const { x, y } = document.querySelector('#amount')!.getBoundingClientRect();
    return { x: x + 5, y: y + 5 };
  });
  // The wheel turns over a point just inside the field, which has the focus. A browser may step a
  // number field in that situation.
  await session.send('Input.dispatchMouseEvent', { ...place, type: 'mouseWheel', deltaX: 0, deltaY: -120 });
  assert.equal(await shown(), '10');
});

test('the arrow keys and the arrows of the field step only from the number that counts, and add no digits', async () => {
  const { session } = await page.window.page.attached;
  await page.click('#amount');
  // The field still shows 10.
  await page.run(() => field.write('20'));
  // The field shows 10 but stands for 20, so a step would start from the wrong number. The keys do
  // nothing here, and leaving shows 20 without a commit.
  await page.press('ArrowDown', 2);
  await page.click('#elsewhere');
  assert.deepEqual([await shown(), await commits()], ['20', []]);
  await page.click('#amount');
  // Now the field shows the number that counts. One step up and three down give 21, 20, 19 and 18,
  // each with its own commit.
  await page.press('ArrowUp');
  await page.press('ArrowDown', 3);
  assert.deepEqual(await commits(), ['21', '20', '19', '18']);
  const place = await page.run(() => {
    const { right, top, height } = document.querySelector('#amount')!.getBoundingClientRect();
    // Near the right edge and a little above the middle, where the upper arrow lies.
    return { x: right - 20, y: top + height / 2 - 5, button: 'left', clickCount: 1 } as const;
  });
  const mouse = (type: 'mouseMoved' | 'mousePressed' | 'mouseReleased') =>
    session.send('Input.dispatchMouseEvent', { ...place, type });
  // The arrows of the field appear below the mouse.
  await mouse('mouseMoved');
  await mouse('mousePressed');
  // The button is held until a step has happened, and more steps may follow before it is released.
  await page.waitFor(() => Number(document.querySelector<HTMLInputElement>('#amount')!.value) > 18);
  await mouse('mouseReleased');
  // The exact number depends on how long the button was held. A digit added to 18 would make it at
  // least 180, which this limit catches.
  assert.ok(Number(await shown()) < 100, await shown());
});

// The player changed nothing, so leaving is no entry and commits nothing.
test('what was written meanwhile shows when the player leaves a field that he only looked at', async () => {
  await page.click('#amount');
  await page.run(() => field.write('20'));
  await page.click('#elsewhere');
  assert.equal(await shown(), '20');
  assert.deepEqual(await commits(), []);
});

test('a look at another window takes no half-typed number', async () => {
  await selectAll();
  await press('2');
  // A browser without a display always says that it has the focus.
  await page.run(() => {
    // The blur event is sent by hand while the document claims to have lost the focus. The field
    // itself keeps it, so the 5 typed afterwards still joins the 2 and makes 25.
    document.hasFocus = () => false;
    document.querySelector('#amount')!.dispatchEvent(new FocusEvent('blur'));
    document.hasFocus = () => true;
  });
  assert.deepEqual([await standsFor(), await commits()], ['10', []]);
  await press('5');
  await page.click('#elsewhere');
  assert.deepEqual(await commits(), ['25']);
});

test('what is typed counts for a button that is pressed by voice, without the field being left', async () => {
  await selectAll();
  await press('25');
  await page.run(() => {
    // Preventing mousedown keeps the focus where it is, while the click still reaches the button.
    // The entry must then end without a blur.
    const keepFocus = (event: Event) => event.preventDefault();
    document.querySelector('#elsewhere')!.addEventListener('mousedown', keepFocus, { once: true });
  });
  await page.click('#elsewhere');
  assert.deepEqual([await commits(), await standsFor()], [['25'], '25']);
});

test('Ctrl+Z in a script changes no field that the player has left, and takes back the script', async () => {
  const { session } = await page.window.page.attached;
  await page.click('#script');
  // Gives the script a step of its own to undo, older than the typing in the number field.
  await press('a');
  await selectAll();
  await press('25');
  await page.press('Enter');
  await page.click('#script');
  const undo = () =>
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'z', commands: ['undo'] });
  await undo();
  assert.equal(await shown(), '25');
  // A number written by the program must survive an undo just like one that the player typed.
  await page.run(() => field.write('50'));
  await undo();
  assert.deepEqual([await shown(), await standsFor(), await commits()], ['50', '50', ['25']]);
  assert.equal(await page.run(() => document.querySelector<HTMLTextAreaElement>('#script')!.value), '');
});

// The typed 10 equals the text that was there before. It is still an entry of the player, so it
// wins over the 20 that was written after it.
test('a number that was typed again counts, though another was written meanwhile', async () => {
  await selectAll();
  await press('10');
  await page.run(() => field.write('20'));
  await page.click('#elsewhere');
  assert.deepEqual(await commits(), ['10']);
});

for (const [typed, why] of [
  ['', 'Enter a number.'],
  ['-1', 'This cannot be negative.'],
  ['1-2', 'This is not a number.'],
  ['6000', 'Enter 5000 or less.'],
]) {
  test(`"${typed}" is refused in words`, async () => {
    await selectAll();
    // The empty text has no keys to press, so the selected number is deleted instead.
    if (typed) await press(typed);
    else await page.press('Delete');
    await page.press('Enter');
    assert.equal(await page.text('.field-refusal'), why);
    // A valid number must also take the message away again.
    await page.type('#amount', '5');
    await page.press('Enter');
    assert.equal(await page.run(() => document.querySelector('.field-refusal')), null);
  });
}

test('an entry ends with the click on a button, not while the mouse is still down', async () => {
  await page.run(() => {
    // Notes the release among the commits, so their order shows whether the entry ended before or
    // after it.
    const release = () => field.commits.push('released');
    document.querySelector('#elsewhere')!.addEventListener('pointerup', release, { once: true });
  });
  // The button gets the focus as usual. On a board, the arrow keys go on from there.
  const focused = () => page.run(() => document.activeElement!.id);
  await selectAll();
  await press('25');
  await page.click('#elsewhere');
  assert.deepEqual([await commits(), await focused()], [['released', '25'], 'elsewhere']);
  await page.click('#amount');
  // The same click, now from a field with a written number that it does not show yet. Updating the
  // field must not hold the focus back.
  await page.run(() => field.write('50'));
  await page.click('#elsewhere');
  assert.equal(await focused(), 'elsewhere');
});

test('a click counts though the message of the field above comes or goes under it', async () => {
  await page.run(() => {
    document.querySelector('#elsewhere')!.addEventListener('click', () => field.commits.push('clicked'));
  });
  // The first text brings a message, the second removes it, and the third brings it back. A click
  // needs press and release on the same button, so it would be lost if the button moved in
  // between.
  for (const text of ['6000', '5', '7000']) {
    await selectAll();
    await press(text);
    await page.click('#elsewhere');
  }
  // A refused number is reported by the change event like any other, and it comes before the click
  // that ended its entry.
  assert.deepEqual(await commits(), ['6000', 'clicked', '5', 'clicked', '7000', 'clicked']);
});
