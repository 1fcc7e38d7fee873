import { fileURLToPath } from 'node:url';
import { startChromium } from '../shell/chromium/chromium.ts';
import { startApplication } from './application.ts';
import { readStart } from './settings.ts';

try {
  const start = readStart();
  const { browser, browserFlags: flags, headless } = start.settings;
  const pagesFolder = fileURLToPath(new URL('pages', import.meta.url));
  const shell = await startChromium({ ...start, browser, flags, headless, pagesFolder });
  shell.lost.listen((reason) => {
    console.error(reason);
    process.exitCode = 1;
  });
  startApplication(shell, start);
} catch (error) {
  // What stops the application here, the player can mend: a sentence helps him, a stack does not.
  console.error((error as Error).message);
  process.exitCode = 1;
}
