import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../common/clock.ts';
import { parseTelegramPage, publishedDate } from './channel-page.ts';
import { decodeEntities } from './markup.ts';
import { createPageFeed } from './page-feed.ts';

const post = (
  id: string,
  text: string,
  { channel = 'News', date = '2026-01-31T12:00:00+00:00', end = '</div>' } = {},
) =>
  `<div class="tgme_widget_message js-widget_message" data-post="${channel}/${id}">
    <a class="tgme_widget_message_reply"><div class="tgme_widget_message_text">An older text</div></a>
    <div class="tgme_widget_message_text js-message_text" dir="auto">${text}${end}
    <time datetime="${date}" class="time">12:00</time></div>`;
const page = (...posts: readonly string[]) =>
  `<!DOCTYPE html><html><!-- <div> --><script>if (1 < 2) "<div>"</script><body>
   <div class="tgme_channel_info">News</div>${posts.join('')}</body></html>`;

test('the messages of a channel page are read as a player sees them', () => {
  const text =
    'Game 1: <b>Dice</b> <i class="emoji"><b>🎲</b></i><br/>Hit  5 &lt;&nbsp;6 &amp;lt; <img alt="x"><br><br><br><br>End';
  const messages = parseTelegramPage(
    page(post('100', 'b'), post('9', text), post('10', 'c'), post('9', text)),
    'news',
  );
  assert.deepEqual(
    messages?.map(({ id, text }) => [id, text]),
    [
      ['9', 'Game 1: Dice 🎲\nHit 5 < 6 &lt; x\n\nEnd'],
      ['10', 'c'],
      ['100', 'b'],
    ],
  );
  assert.deepEqual(
    [messages?.[0]?.channel, messages?.[0]?.publishedAt],
    ['news', '2026-01-31T12:00:00.000Z'],
  );
});

test('invalid messages are skipped, and a page that has only invalid ones is refused', () => {
  const wrong = [
    post('7', 'a', { channel: 'Other' }),
    post('07', 'a'),
    post('7', 'a', { date: '2026-02-30T12:00:00Z' }),
    post('7', ''),
    post('7', 'a', { end: '' }),
  ];
  assert.deepEqual(
    parseTelegramPage(page(...wrong, post('8', 'a')), 'News')?.map(({ id }) => id),
    ['8'],
  );
  assert.equal(parseTelegramPage(page(...wrong), 'News'), null);
  assert.deepEqual(parseTelegramPage(page(), 'News'), []);
  assert.equal(parseTelegramPage('<html></html>', 'News'), null);
  for (const body of ['<div>'.repeat(200), '<i></i>'.repeat(60_000), ' '.repeat(1_048_577)]) {
    assert.equal(parseTelegramPage(page(post('8', 'a')) + body, 'News'), null);
  }
  assert.equal(publishedDate('2024-02-29T10:00:00.123+02:00'), '2024-02-29T08:00:00.123Z');
  assert.equal(decodeEntities('&#0;&#xD800;&#X41;&Amp;&constructor;'), '\ufffd\ufffdA&Amp;&constructor;');
});

function startFeed(answers: readonly (() => Response | Promise<Response>)[]) {
  const clock = new ManualClock();
  const asked: string[] = [];
  const fetch = (async (address: URL, { signal }: RequestInit) => {
    asked.push(String(address));
    const answer = answers[asked.length - 1];
    if (answer) return answer();
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  }) as typeof globalThis.fetch;
  return {
    clock,
    asked,
    feed: createPageFeed({ channel: 'News', channelPage: 'https://t.test/s/', fetch, clock }),
  };
}

const html =
  (body: string, headers = {}) =>
  () =>
    new Response(body, { headers: { 'content-type': 'text/html; charset=utf-8', ...headers } });
const moved = (location: string) => () => new Response(null, { status: 302, headers: { location } });

test('the channel page is loaded at most once in ten seconds', async () => {
  const { clock, asked, feed } = startFeed([
    html(page(post('8', 'a'))),
    () => new Response('', { status: 503 }),
  ]);
  const [one, other] = await Promise.all([feed.get(), feed.get()]);
  assert.deepEqual(one, other);
  assert.deepEqual(
    [one.messages.length, one.error, one.verifiedAtLocal],
    [1, null, '1970-01-01T00:00:00.000Z'],
  );
  await clock.pass(9999);
  await feed.get();
  assert.deepEqual(asked, ['https://t.test/s/News']);
  await clock.pass(1);
  const failed = await feed.get();
  assert.deepEqual([failed.messages, failed.error, failed.verifiedAtLocal], [[], 'http', null]);
  await feed.get();
  assert.equal(asked.length, 2);
});

test('the page is read again though the clock is set back by hours', async () => {
  const { clock, asked, feed } = startFeed([html(page(post('8', 'a'))), html(page(post('8', 'a')))]);
  await feed.get();
  clock.setBack(3 * 3_600_000);
  await feed.get();
  assert.equal(asked.length, 2);
});

test('a page from another address, an invalid page and a late page are errors', async () => {
  const good = html(page(post('8', 'a')));
  const cases: readonly [error: string | null, ...answers: (() => Response)[]][] = [
    [null, moved('/s/news/'), moved('https://t.test/s/NEWS'), good],
    ['redirect', moved('/s/News/'), moved('/s/News/'), moved('/s/News/'), good],
    ['redirect', moved('http://t.test/s/News'), good],
    ['redirect', moved('https://t.test/s/Other'), good],
    ['redirect', moved('https://t.test/s/News?a=1'), good],
    ['redirect', moved('https://evil.test/s/News'), good],
    ['unavailable', html('{}', { 'content-type': 'application/json' })],
    ['unavailable', html('x', { 'content-encoding': 'gzip' })],
    ['too_large', html('x', { 'content-length': '1048577' })],
    ['too_large', html(' '.repeat(1_048_577))],
    ['invalid_page', html('<html></html>')],
    ['timeout'],
  ];
  for (const [error, ...answers] of cases) {
    const { clock, feed } = startFeed(answers);
    const snapshot = feed.get();
    await clock.pass(8000);
    assert.equal((await snapshot).error, error);
  }
});
