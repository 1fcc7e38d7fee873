import { readlinkSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { type Clock, inTime, wait } from '../../common/clock.ts';
import { type Browser, lastWords, startBrowser } from './browser.ts';
import { type Connection, connect } from './connection.ts';
import { isAnswered } from './one-start.ts';

/** A browser answers within seconds. After this time, the player is told that we are still waiting. */
const LATE_MS = 5000;
const PATIENCE_MS = 60_000;
/** The time that a browser needs to restart itself. */
const RELAUNCH_MS = 2000;
/** The longest wait for an old browser to end. */
const LONGEST_END_MS = 15_000;
/** The longest wait for the lock of an old browser that no longer answers. */
const LONGEST_LOCK_MS = 3000;

export interface Running {
  readonly connection: Connection;
  readonly userAgent: string;
  /** Resolves when the browser's process has ended. */
  readonly gone: Promise<void>;
}

class EndedAtOnce extends Error {}

/** Starts the browser. Resolves when it answers. */
export async function launch(browser: Browser, clock: Clock): Promise<Running> {
  try {
    return await start(browser, clock);
  } catch (error) {
    if (process.platform !== 'win32' || !(error instanceof EndedAtOnce)) throw error;
    // On Windows, the browser may first install an update and then restart itself, without our pipes.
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
  const silence = `${program} does not answer. Is it Chrome, Chromium or a browser based on Chromium?`;
  const { userAgent } = await inTime(answer, PATIENCE_MS, silence, clock)
    .catch((error) => {
      child.kill();
      throw error;
    })
    .finally(stopNote);
  return { connection, userAgent, gone };
}

/** After the application was killed, its browser needs the profile until its windows have closed. */
async function endOfOldBrowser(profile: string): Promise<void> {
  await waitWhile(() => isInUse(profile), LONGEST_END_MS);
  await waitWhile(() => isLocked(profile), LONGEST_LOCK_MS);
}

async function waitWhile(isSo: () => boolean | Promise<boolean>, longestMs: number): Promise<void> {
  const end = performance.now() + longestMs;
  while ((await isSo()) && performance.now() < end) await pause(50);
}

async function isInUse(profile: string): Promise<boolean> {
  if (process.platform !== 'win32') return isAnswered(join(profile, 'SingletonSocket'));
  try {
    // Windows can't delete the file while the browser has it open.
    rmSync(join(profile, 'lockfile'), { force: true });
    return false;
  } catch {
    return true;
  }
}

/** A browser that is closing no longer answers, but keeps its lock a little longer. Not on Windows. */
function isLocked(profile: string): boolean {
  try {
    // The socket's file is lost when the computer restarts. Then another program may have the number in the
    // lock of a killed browser.
    statSync(join(profile, 'SingletonSocket'));
    const [owner] = /\d+$/.exec(readlinkSync(join(profile, 'SingletonLock'))) ?? [];
    return process.kill(Number(owner), 0);
  } catch {
    return false;
  }
}
