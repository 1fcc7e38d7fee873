// npm start: prepares what is missing and opens the application. --practice: plays at a casino on this
// machine (practice/practice.ts). --bench: measures the speed (a name picks one file of bench/).
import { leaveToRunning, prepareBrowser, prepareBuild, preparePackages, stop } from './prepare.mjs';

const isPractice = take('--practice');
const isBench = take('--bench');
if (isBench || process.argv.includes('--headless')) process.env.VORN_HEADLESS = '1';

if (!isPractice && !isBench) await leaveToRunning();
preparePackages();
await prepareBuild();
try {
  await prepareBrowser();
  const { missing } = await import('../dist/readiness.js');
  if (missing() === 'display') {
    stop('There is no display for the windows. To play without them, try: npm run practice -- --headless');
  }

  if (isPractice || isBench) {
    const { register } = await import('tsx/esm/api');
    register();
    const named = process.argv[2];
    const benches = named ? [named] : ['statistics', 'road', 'windows'];
    const parts = isBench ? benches.map((name) => `bench/${name}`) : ['practice/practice'];
    for (const part of parts) await import(`../${part}.ts`);
  } else {
    await import('../dist/main.js');
  }
} catch ({ message }) {
  // The player can solve these problems. A sentence helps more than a stack trace.
  stop(message);
}

/** Whether the flag was given. Removes it, so that the next program doesn't see it. */
function take(flag) {
  const place = process.argv.indexOf(flag);
  if (place > 0) process.argv.splice(place, 1);
  return place > 0;
}
