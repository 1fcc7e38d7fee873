// Runs the application in its own process, so that sports.test.ts can kill it while it copies bets.
import { openApplication, paramsFor, takeWheel } from '../practice/application.ts';
import { setRules, startCopying } from '../practice/sports-page.ts';

const { casino, account, profileFolder, rules } = JSON.parse(process.argv[2]!);
const { application, shell } = await openApplication(casino, profileFolder);
console.log('open');
const params = paramsFor(casino, account, shell.userAgent, 'sports');
const page = await takeWheel(shell, application.openGame(params));
await setRules(page, rules);
await startCopying(page);
console.log('copying');
