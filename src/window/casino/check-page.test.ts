import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError } from '../../common/fate.ts';
import { CasinoCheckError, readReply, wantsPerson } from './check-page.ts';

test('a page that checks for a person is distinguished from a casino that is down', () => {
  const page = (text: string) => `<!DOCTYPE html><title>${text}</title>`;
  const cases: [error: unknown, wanted: boolean][] = [
    [new CasinoCheckError(), true],
    [new HttpError(403, page('Attention Required!')), true],
    [new HttpError(503, page('Just a moment...')), true],
    [new HttpError(429, page('Are you human?')), true],
    [new HttpError(503, page('503 Service Temporarily Unavailable')), false],
    [new HttpError(502, page('Bad gateway')), false],
    [new HttpError(403, '{"errors":[]}'), false],
    [new Error('Failed to fetch'), false],
  ];
  for (const [error, wanted] of cases) assert.equal(wantsPerson(error), wanted, JSON.stringify(error));
});

test('an invalid response is reported in plain words, not as a JavaScript error', () => {
  for (const text of ['', 'upstream error', 'null', '[]']) {
    assert.throws(() => readReply(text, 'Slide'), { message: 'Slide returned an invalid response.' });
  }
});
