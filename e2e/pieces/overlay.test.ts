/*
 * Opens a dialog as an overlay whose second argument tells whether it may close, and presses
 * Escape while it is busy and after it is free again.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { closeBrowser, openPage } from '../../practice/harness.ts';

after(closeBrowser);

test('Escape does not close an overlay while it is busy, however often it is pressed', async () => {
  const page = await openPage({
    html: '<dialog hidden><button>Install</button></dialog>',
    script: `
      import { createOverlay } from './src/window/home/overlay.ts';
      const button = document.querySelector('button');
      createOverlay(document.querySelector('dialog'), () => !button.disabled).open();
      button.addEventListener('click', () => { button.disabled = true; });
    `,
  });
  const isOpen = () => page.run(() => document.querySelector('dialog')!.matches(':modal'));
  await page.click('button');
  // Chromium can close a dialog on a repeated Escape even if the page cancelled the first, so one
  // press would prove too little.
  for (let press = 0; press < 4; press++) await page.press('Escape');
  assert.equal(await isOpen(), true);

  await page.run(() => {
    document.querySelector('button')!.disabled = false;
  });
  await page.press('Escape');
  assert.equal(await isOpen(), false);
});
