import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { readStart } from './settings.ts';

const folder = mkdtempSync(join(tmpdir(), 'vorn-settings-'));
after(() => rmSync(folder, { recursive: true }));

function read(file: string | Buffer, env: NodeJS.ProcessEnv = {}) {
  writeFileSync(join(folder, 'settings.json'), file);
  return readStart({ VORN_PROFILE: folder, ...env }).settings;
}

test('missing settings keep their defaults, and the environment overrides the file', () => {
  const file = { casinoUrl: 'https://mirror.test/', browser: 'mine', updates: { publisher: 'Us' } };
  const flags = '--host-resolver-rules=MAP a b --mute-audio';
  const settings = read(JSON.stringify(file), { VORN_BROWSER: 'other', VORN_BROWSER_FLAGS: flags });
  assert.deepEqual(settings.mirrors, ['mirror.test']);
  assert.equal(settings.browser, 'other');
  assert.deepEqual(settings.browserFlags, ['--host-resolver-rules=MAP a b', '--mute-audio']);
  assert.deepEqual([settings.updates.publisher, settings.updates.manifestUrl], ['Us', '']);
});

test('a file may begin with a byte order mark', () => {
  const text = '\uFEFF{"casinoUrl":"https://mirror.test/"}';
  for (const file of [text, Buffer.from(text, 'utf16le')]) {
    assert.equal(read(file).casinoUrl, 'https://mirror.test/');
  }
});

test('a mirror may be given as a host or as a whole address', () => {
  const mirrors = ['a.test', 'https://b.test/casino', 'C.test:8443/', 'https://a.test'];
  assert.deepEqual(read(JSON.stringify({ mirrors })).mirrors, ['a.test', 'b.test', 'c.test:8443']);
});

test('an address may be given as it was copied', () => {
  const settings = read(
    JSON.stringify({
      casinoUrl: 'https://stake.test/casino/home?c=friend',
      gameProviders: [{ addressPrefix: 'https://API.games.test', origin: 'https://Games.test/' }],
      challenges: { channelPage: 'https://channels.test/s' },
    }),
  );
  assert.equal(settings.casinoUrl, 'https://stake.test/');
  const provider = { addressPrefix: 'https://api.games.test/', origin: 'https://games.test' };
  assert.deepEqual(settings.gameProviders, [provider]);
  assert.equal(settings.challenges.channelPage, 'https://channels.test/s/');
});

test('a file that cannot be used is refused with its reason', () => {
  const cases: [file: string, reason: RegExp][] = [
    ['{casinoUrl', /settings\.json cannot be used\. .*JSON/],
    ['[]', /It must be a group of settings in \{ \}/],
    ['{"casinoUrl":"stake.com"}', /casinoUrl must be an http or https address, not "stake\.com"/],
    ['{"casinoUrl":"javascript:1"}', /casinoUrl must be .* not "javascript:1"/],
    ['{"mirrors":["a.test",5]}', /mirrors must be .* not 5/],
    ['{"browserFlags":["--mute-audio",3]}', /browserFlags must be a list of texts, not 3/],
    ['{"gameProviders":[null]}', /addressPrefix of a game provider must be/],
    [
      '{"gameProviders":[{"addressPrefix":"https://a.test/","origin":"file:///"}]}',
      /origin of a game provider must be .* not "file:/,
    ],
    ['{"mirrors":"stake.com"}', /"mirrors" must be a list/],
    [
      '{"challenges":{"enabled":true,"streamUrl":"http://a.test"}}',
      /https only, not from "http:\/\/a\.test"/,
    ],
    ['{"updates":{"publisher":5}}', /"publisher" must be a text in quotes/],
    ['{"browserFlags":["mute-audio"]}', /browserFlags must be a list of flags such as "--mute-audio"/],
    ['{"scripts":{"docsUrl":"docs.test"}}', /"docsUrl" is loaded over https only, not from "docs\.test"/],
    ['{"updates":{"manifestUrl":"https://a.test"}}', /publisher must be the name .* signed with, not ""/],
    ['{"updates":{"installerFile":"setup"}}', /installerFile must be a file name with an extension/],
    ['{"challenges":{"channel":"@News"}}', /channel must be only the name of a channel/],
    ['{"challenges":{"maxBetUsd":-1}}', /maxBetUsd must be an amount in US dollars, not -1/],
  ];
  for (const [file, reason] of cases) assert.throws(() => read(file), { message: reason });
  assert.throws(() => readStart({ VORN_SETTINGS: join(folder, 'missing.json') }), /missing\.json/);
});

test('an unknown setting is refused, and the nearest name is suggested', () => {
  const cases: [settings: object, unknown: string, nearest: string][] = [
    [{ challenges: { enabled: true, maxBetUSD: 0.1 } }, '"maxBetUSD"', '"maxBetUsd"'],
    [{ maxBetUsd: 0.1 }, '"maxBetUsd"', '"maxBetUsd" in "challenges"'],
    [{ browserFlag: [] }, '"browserFlag"', '"browserFlags"'],
    [{ scripts: { docs: '' } }, '"docs"', '"docsUrl"'],
    [{ gameProviders: [{ adressPrefix: 'https://a.test' }] }, '"adressPrefix"', '"addressPrefix"'],
    [{ constructor: 1 }, '"constructor"', ''],
  ];
  for (const [file, unknown, nearest] of cases) {
    const message = new RegExp(`There is no setting ${unknown}\\. The nearest is ${nearest}`);
    assert.throws(() => read(JSON.stringify(file)), { message });
  }
  assert.throws(() => read('{}', { VORN_PROFIL: folder }), { message: /"VORN_PROFIL".* "VORN_PROFILE"/ });
});

test('VORN_HEADLESS overrides the setting in the file', () => {
  const cases: [file: string, VORN_HEADLESS: string, headless: boolean][] = [
    ['{"headless":true}', '', true],
    ['{"headless":true}', '0', false],
    ['{}', '1', true],
  ];
  for (const [file, VORN_HEADLESS, headless] of cases) {
    assert.equal(read(file, { VORN_HEADLESS }).headless, headless);
  }
  assert.throws(() => read('{}', { VORN_HEADLESS: 'true' }), { message: /must be 1 or 0, not "true"/ });
});
