import assert from 'node:assert/strict';
import { test } from 'node:test';
import { evaluateBetId, isPublicLabel, parseDigitRanges, type RhSettings } from './rh-rules.ts';

const OFF: RhSettings = {
  enabled: true,
  containsEnabled: false,
  contains: '',
  last3Enabled: false,
  last3: '',
  endsEnabled: false,
  ends: '',
  endsRangesEnabled: false,
  endsRanges: '',
  parityEnabled: false,
  parity: 'even',
};

test('a public number must meet all ticked rules', () => {
  const cases: [Partial<RhSettings>, string, boolean][] = [
    [{ containsEnabled: true, contains: '1, 2,3 x7' }, 'casino:5557', true],
    [{ containsEnabled: true, contains: ' ' }, 'casino:123', false],
    [{ last3Enabled: true, last3: '789' }, 'casino:123456789', true],
    [{ last3Enabled: true, last3: '6789' }, 'casino:123456789', false],
    [{ endsEnabled: true, ends: '00' }, 'casino:100', true],
    [{ endsEnabled: true, ends: '00' }, 'casino:10', false],
    [{ parityEnabled: true, parity: 'even' }, 'casino:10', true],
    [{ parityEnabled: true, parity: 'odd' }, 'casino:10', false],
    [{ endsRangesEnabled: true, endsRanges: '300-350, 600-620' }, 'casino:50349', true],
    [{ endsRangesEnabled: true, endsRanges: '300-350, 600-620' }, 'casino:50351', false],
    [{ endsRangesEnabled: true, endsRanges: '300-350, 60-620' }, 'casino:50349', false],
    [{ endsRangesEnabled: true, endsRanges: '300-350' }, 'casino:49', false],
    [{ endsRangesEnabled: true, endsRanges: '000-999', endsEnabled: true, ends: '4' }, 'casino:123', false],
  ];
  for (const [rules, label, matched] of cases) {
    assert.equal(
      evaluateBetId({ ...OFF, ...rules }, label).matched,
      matched,
      `${JSON.stringify(rules)} ${label}`,
    );
  }
});

test('Mode RH has no effect if it is off or has no ticked rule', () => {
  const ticked = { ...OFF, parityEnabled: true };
  assert.deepEqual(evaluateBetId({ ...ticked, enabled: false }, 'casino:2'), {
    enabledAny: false,
    matched: false,
    digits: '',
  });
  assert.deepEqual(evaluateBetId(OFF, 'casino:000123'), {
    enabledAny: false,
    matched: false,
    digits: '000123',
  });
});

test('ranges are compared exactly up to eighteen digits, and invalid ones are refused', () => {
  const big = '999999999999999998';
  assert.deepEqual(parseDigitRanges(`${big}-${big}`), [{ min: BigInt(big), max: BigInt(big), width: 18 }]);
  assert.equal(parseDigitRanges(Array(64).fill('1-2').join(' '))?.length, 64);
  for (const wrong of [
    '',
    '300 - 350',
    '30-350',
    '9-1',
    `1${big}-1${big}`,
    Array(65).fill('1-2').join(','),
  ]) {
    assert.equal(parseDigitRanges(wrong), null, wrong);
  }
});

test('a public label is a prefix and digits, nothing else', () => {
  assert.deepEqual(
    ['casino:12', 'house:12', 'casino:', 'casino: 12', 'xcasino:12', '12'].map(isPublicLabel),
    [true, true, false, false, false, false],
  );
});
