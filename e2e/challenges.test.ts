import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type Playing, startPlaying } from '../practice/application.ts';
import { startTrusting } from '../simulator/trust.ts';

await startTrusting(import.meta.url);

let play: Playing;
before(async () => {
  play = await startPlaying({ challenges: 'stream' });
  await play.signIn();
});
after(() => play.stop());

const asked = () => play.simulator.requests.filter(({ path }) => /^\/(s\/|challenge)/.test(path)).length;
const sees = (selector: string, text: string) =>
  play.home.waitFor(
    (wanted, piece) => {
      const found = document.querySelector<HTMLElement>(wanted);
      return found?.checkVisibility() && found.textContent?.includes(piece);
    },
    selector,
    text,
  );

test('the channel is not read before the player opens the challenges, which then follow its messages', async () => {
  const { home, simulator } = play;
  assert.equal(asked(), 0);
  await home.click('[aria-controls="challengesSection"]');
  await sees('.challenges-view .link-state', 'Live');
  await sees('.challenges-empty', 'Waiting for the next challenge.');
  assert.equal(asked(), 1);

  simulator.channel.publish(
    'Stake Vizirivar Challenge begins in 30 minutes! Min bet $0.10\nOnly VIP users (Bronze VIP and above)',
    29,
  );
  await sees('.challenges-countdown', 'Challenge starts in');
  const start = 'Let the Vizirivar Challenge begin!\nGame 1: Plinko\nHit at least 2x <b>now</b>';
  const id = simulator.channel.publish(`${start}\nWinners (10/50)`);
  await sees('.challenge-card', 'Hit at least 2x <b>now</b>');
  await sees('.challenge-card.review', 'These rules need confirmation before preparing.');
  assert.equal(await home.run(() => document.querySelectorAll('.challenge-card i.taken').length), 2);
  const clear = start.replace(' <b>now</b>', '');
  simulator.channel.edit(id, clear);
  await sees('.challenge-card.active', 'Minimum bet $0.1');
  await sees('.challenge-card.active', 'Only VIP users can win: Bronze VIP and above.');
  await home.run(() => document.querySelector<HTMLElement>('.challenge-prepare')?.focus());
  simulator.channel.edit(id, `${clear}\nWinners (1/5)`);
  await sees('.challenge-card.active', 'Winners 1 / 5');
  assert.ok(
    await home.run(() => document.activeElement?.matches('.challenge-prepare')),
    'The focus is lost.',
  );
  assert.deepEqual(home.problems, []);
});

test('opening the challenges places no bets, and the player sees when the feed is lost', async () => {
  const { home, simulator, shell } = play;
  await sees('.challenges-doing', 'No bets are placed until you turn this on.');
  simulator.channel.refuse(503, { 'retry-after': '2' });
  await sees('.challenges-view .link-state', 'Feed lost');
  await sees('.challenges-notice', 'New bets are paused until the connection recovers.');
  assert.equal(
    await home.run(() => document.querySelector<HTMLButtonElement>('.challenge-prepare')?.disabled),
    true,
  );
  simulator.channel.refuse(null);
  await sees('.challenges-view .link-state', 'Live');
  assert.deepEqual([simulator.ledger.bets.length, shell.windows.length], [0, 1]);
});

test('without a stream the public page of the channel is read', async () => {
  const other = await startPlaying({ challenges: 'page', hasBlankPages: true });
  try {
    const id = other.simulator.channel.publish('Line 1 <>&\nLine 2');
    const { messages, error } = await other.home.run(() => vornMessages.request('originals-challenges:get'));
    assert.deepEqual(
      [messages.map((message) => [message.id, message.text]), error],
      [[[id, 'Line 1 <>&\nLine 2']], null],
    );
  } finally {
    await other.stop();
  }
});
