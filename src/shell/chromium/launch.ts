import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { type Clock, inTime, wait } from '../../common/clock.ts';
import { type Browser, lastWords, startBrowser } from './browser.ts';
import { type Connection, connect } from './connection.ts';
import { isAnswered } from './one-start.ts';

/** A browser answers within seconds, and a program that is none never does. */
const LATE_MS = 5000;
const PATIENCE_MS = 60_000;
/** So long a browser needs that starts itself anew. */
const RELAUNCH_MS = 2000;
/** An old browser that has not ended by then never will. */
const LONGEST_END_MS = 15_000;

export interface Running {
  readonly connection: Connection;
  readonly userAgent: string;
  /** The browser's process has ended. */
  readonly gone: Promise<void>;
}

class EndedAtOnce extends Error {}

/** Starts the browser, and gives it once it answers. */
export async function launch(browser: Browser, clock: Clock): Promise<Running> {
  try {
    return await start(browser, clock);
  } catch (error) {
    if (process.platform !== 'win32' || !(error instanceof EndedAtOnce)) throw error;
    // There it puts an update that has waited in place first, and starts itself anew, without our pipes.
    await wait(RELAUNCH_MS, clock);
    return start(browser, clock);
  }
}

async function start(browser: Browser, clock: Clock): Promise<Running> {
  const { program, profile } = browser;
  await endOfOldBrowser(profile);
  const child = startBrowser(browser);
  const reason = lastWords(child);
  const gone = new Promise<void>((resolve) => {
    child.on('exit', () => resolve()).on('error', () => resolve());
  });
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const answer = connection.browser.send('Browser.getVersion').catch(async () => {
    await gone;
    throw new EndedAtOnce(`The browser ${program} did not start. ${reason() || 'It ended at once.'}`);
  });
  const stopNote = clock.after(LATE_MS, () => console.log(`Waiting for ${program} to answer...`));
  const silence = `${program} does not answer. Is it Chrome, Chromium or another browser of their family?`;
  const { userAgent } = await inTime(answer, PATIENCE_MS, silence, clock)
    .catch((error) => {
      child.kill();
      throw error;
    })
    .finally(stopNote);
  return { connection, userAgent, gone };
}

/** The browser of an application that was killed closes its windows first, and until then no other one gets the profile. */
async function endOfOldBrowser(profile: string): Promise<void> {
  const end = performance.now() + LONGEST_END_MS;
  while ((await isInUse(profile)) && performance.now() < end) await pause(50);
}

async function isInUse(profile: string): Promise<boolean> {
  if (process.platform !== 'win32') return isAnswered(join(profile, 'SingletonSocket'));
  try {
    // Nobody else can remove it while the browser has it open.
    rmSync(join(profile, 'lockfile'), { force: true });
    return false;
  } catch {
    return true;
  }
}
