import { fileURLToPath } from 'node:url';
import { startChromium } from '../shell/chromium/chromium.ts';
import { startApplication } from './application.ts';
import { readStart } from './settings.ts';

const start = readStart();
const { browser, browserFlags: flags, headless } = start.settings;
const pagesFolder = fileURLToPath(new URL('pages', import.meta.url));
const shell = await startChromium({ ...start, browser, flags, headless, pagesFolder });
shell.lost.listen((reason) => {
  console.error(reason);
  process.exitCode = 1;
});
startApplication(shell, start);
if (headless) console.log('Vorn Vizirivar is running without visible windows, because "headless" is set.');
