import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { selectOption } from '../practice/sample.ts';

let play: Playing;
before(async () => {
  play = await startPlaying({ settings: { home: { screen: 'slots' } } });
});
after(() => play.stop());

test('the home window can show the slots of the providers, and finds one by its name', async () => {
  const { home, simulator } = play;
  await home.type('#apiKey', simulator.account.token);
  await home.click('#loginButton');
  const shown = () => home.run(() => document.querySelectorAll('.slot-card').length);
  await home.waitFor(() => document.querySelectorAll('[data-provider="fat-panda"]').length === 3);
  await home.waitFor(() => document.querySelector('.loading-indicator')?.hasAttribute('hidden'));
  assert.ok((await shown()) > 90);

  await selectOption(home, '#providerFilter', 'fat-panda');
  await home.waitFor(() => document.querySelectorAll('.slot-card').length === 3);
  await home.type('#searchInput', 'wild');
  assert.equal(await shown(), 1);
  await home.click('.slot-card');
  assert.equal(
    await home.text('.games-container .notice'),
    "Wild Pharaoh can't be played here: there is no adapter for Fat Panda.",
  );
  assert.deepEqual(home.problems, []);
});

test('a player whose casino gives no slots is told so', async () => {
  const { home, simulator } = play;
  await home.click('.action-buttons button:last-child');
  simulator.misbehave({ on: 'SlugKuratorGroup', answer: 500, times: Infinity });
  await home.click('.profile-bubble');
  await home.waitFor(() => document.querySelector('.no-games-message')?.textContent?.startsWith('No slots'));
});
