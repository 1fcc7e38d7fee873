// npm start. Does what is still to be done, the first time everything, and opens the application.
// --practice: at a casino on this machine (practice/practice.ts). --bench: measures; a name picks one file of bench/.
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
    stop('There is no display for its windows; without one, try: npm run practice -- --headless');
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
  // What stops the application here, the player can mend: a sentence helps him, a stack does not.
  stop(message);
}

/** Whether the flag was given; what starts next does not see it. */
function take(flag) {
  const place = process.argv.indexOf(flag);
  if (place > 0) process.argv.splice(place, 1);
  return place > 0;
}
