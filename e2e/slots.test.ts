import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Playing, startPlaying } from '../practice/application.ts';
import { selectOption } from '../practice/sample.ts';
import { next } from '../src/common/signal.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({ settings: { home: { screen: 'slots' } } });
});
after(() => play.stop());

test('the login form says if a saved session belongs to a mirror that is no longer supported', async () => {
  const { home } = play;
  await home.waitFor(() => document.querySelector('#loginForm:not([hidden])'));
  const saved = JSON.stringify({ cookies: 'a=1', userAgent: '', origin: 'https://old.test', timestamp: 1 });
  await home.run((text) => localStorage.setItem('VornCasinoSession', text), saved);
  // The page may be gone before it can answer.
  await Promise.all([next(home.window.loaded), home.run(() => location.reload()).catch(() => {})]);
  const line = await home.waitFor(() => {
    const said = document.querySelector('#webViewSession');
    return said?.checkVisibility() ? said.textContent : null;
  });
  assert.match(line, /Saved session for old\.test is no longer supported/);
});

test('the home window can show the slots of the providers, and finds one by its name', async () => {
  const { home, simulator } = play;
  await home.type('#apiKey', simulator.account.token);
  await home.click('#loginButton');
  const shown = () => home.run(() => document.querySelectorAll('.slot-card').length);
  await home.waitFor(() => {
    document.querySelector<HTMLElement>('.slot-card')?.focus();
    return document.activeElement?.matches('.slot-card');
  });
  await home.waitFor(() => document.querySelectorAll('[data-provider="fat-panda"]').length === 3);
  await home.waitFor(() => document.querySelector('.loading-indicator')?.hasAttribute('hidden'));
  assert.ok((await shown()) > 90);
  assert.ok(await home.run(() => document.activeElement?.matches('.slot-card')), 'The focus is lost.');

  await selectOption(home, '#providerFilter', 'fat-panda');
  await home.waitFor(() => document.querySelectorAll('.slot-card').length === 3);
  await home.type('#searchInput', 'wild');
  assert.equal(await shown(), 1);
  await home.click('.slot-card');
  assert.equal(
    await home.text('.games-container .notice'),
    'Wild Pharaoh cannot be played here: slots of Fat Panda are not supported.',
  );
  await home.run(() => {
    const createProvider = () => {
      throw new Error('No slots today.');
    };
    globalThis.ProviderFactory = { createProvider };
  });
  await home.click('.slot-card');
  assert.equal(await home.text('.games-container .notice'), 'Error: No slots today.');
  assert.deepEqual(home.problems, []);
});

test("the casino's cookies are saved only after the player has logged in", async () => {
  const { home, simulator, shell } = play;
  const saved = () => home.run(() => vornMessages.request('login-secret:read', 'VornCasinoSession'));
  await home.click('.action-buttons button:last-child');
  await shell.cookies.write(simulator.url, { name: 'visitor', value: '1' });
  await home.click('#profilePicker .add');
  await home.click('#browserButton');
  await home.waitFor(() => document.querySelector('#webViewState')?.textContent?.includes('is open'));
  // The application gives the site two seconds to set its cookies.
  await pause(2500);
  assert.equal(await saved(), null);
  // The site signs the player in without loading another page.
  await shell.cookies.write(simulator.url, { name: 'session', value: simulator.account.session });
  await home.type('#apiKey', simulator.account.token);
  await home.click('#loginButton');
  await home.waitFor(() => vornMessages.request('login-secret:read', 'VornCasinoSession'));
  assert.match(String(await saved()), /session=/);
});

test('if the casino asks for a check, the player can open it there, and the slots load after the check', async () => {
  const { home, simulator } = play;
  await home.click('.action-buttons button:last-child');
  simulator.misbehave({ on: 'SlugKuratorGroup', answer: 403, times: Infinity });
  await home.click('.profile-bubble');
  const advice = await home.waitFor(() => {
    const notice = document.querySelector('.games-container .notice:not([hidden])');
    return notice?.textContent;
  });
  assert.match(advice, /wants to check that you are a person/);
  assert.equal(await home.text('.no-games-message'), 'The slots load after you have passed the check.');
  simulator.behave();
  await home.click('.games-container .notice:not([hidden]) button');
  await home.waitFor(() => document.querySelectorAll('.slot-card').length > 90);
  assert.equal(
    await home.run(() => document.querySelector('.games-container .notice:not([hidden])') === null),
    true,
  );
});

test('if the casino returns no slots, the home window says so', async () => {
  const { home, simulator } = play;
  await home.click('.action-buttons button:last-child');
  simulator.misbehave({ on: 'SlugKuratorGroup', answer: 500, times: Infinity });
  await home.click('.profile-bubble');
  await home.waitFor(() => document.querySelector('.no-games-message')?.textContent?.startsWith('No slots'));
});
