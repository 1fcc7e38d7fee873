import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError } from '../../common/fate.ts';
import { CasinoCheckError, readReply, wantsPerson } from './check-page.ts';

test('a check for persons is told from a casino that is only down', () => {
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

test('an answer that is no record is told in words, not in those of JavaScript', () => {
  for (const text of ['', 'upstream error', 'null', '[]']) {
    assert.throws(() => readReply(text, 'Slide'), { message: 'Slide returned an invalid response.' });
  }
});
