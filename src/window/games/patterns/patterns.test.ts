import assert from 'node:assert/strict';
import { test } from 'node:test';
import { describeGoal, judgeBet, parseGoal, type StopOptions } from './goal.ts';
import { countWins, type Hand, readHand, readRounds } from './hands.ts';
import { roundsMultiplier } from './pattern.ts';
import { type CoinSide, readSide, readThrows } from './throws.ts';

const sides = (letters: string): CoinSide[] =>
  [...letters].map((letter) => (letter === 'h' ? 'heads' : 'tails'));
const hands = (letters: string): Hand[] => [...letters].map((letter) => readHand(letter)!);

test('a coin bet shows its coins up to the first wrong one', () => {
  for (const [guesses, flips, won, right, coins] of [
    ['ttttt', sides('ttth'), false, 3, 't+ t+ t+ h-'],
    ['ttttt', sides('h'), false, 0, 'h-'],
    ['htht', sides('htht'), true, 4, 'h+ t+ h+ t+'],
    ['hht', 'unreadable', true, 3, 'h+ h+ t+'],
    ['hht', [true, 'HEADS', 7], true, 3, 'h+ h+ t+'],
    ['hht', ['heads', null], false, 1, 'h+ h-'],
  ] as const) {
    const throws = readThrows(sides(guesses), flips, won);
    const shown = throws.coins.map(({ side, isRight }) => `${side[0]}${isRight ? '+' : '-'}`).join(' ');
    assert.deepEqual([throws.right, shown], [right, coins], `${guesses} ${flips}`);
  }
  assert.deepEqual([1, 3, 20].map(roundsMultiplier), [1.96, 7.84, 1027604.48]);
  assert.deepEqual([{ side: 'tails' }, { value: 1 }, '', null].map(readSide), ['tails', 'heads', null, null]);
});

test('a rock-paper-scissors bet is read up to the first defeat', () => {
  for (const [guesses, opponents, kinds, wins] of [
    ['rpp', hands('spr'), 'win draw win', 2],
    ['rpp', hands('sss'), 'win lose', 1],
    ['rpp', ['?', 'rock', 'rock'], 'draw win win', 2],
    ['rpp', ['Scissors', '?', 'rock'], 'win', 1],
    ['rpp', null, '', 0],
  ] as const) {
    const rounds = readRounds(hands(guesses), opponents, undefined);
    assert.equal(rounds.map(({ kind }) => kind).join(' '), kinds, `${guesses} ${opponents}`);
    assert.equal(countWins(rounds), wins);
  }
});

const goal = (counts: object, order: unknown = null, allowDraws: unknown = false) =>
  JSON.stringify({ counts, order, allowDraws });

test('a win goal is accepted only if it is complete and valid', () => {
  assert.equal(describeGoal(parseGoal(goal({ rock: 2, paper: 1 }, ['rock', 'paper']))!), '2 Rock → 1 Paper');
  assert.equal(describeGoal(parseGoal(goal({ rock: 2, paper: 1 }))!), '2 Rock + 1 Paper');
  for (const wrong of [
    '',
    'null',
    '{"counts":{"rock":1},"allowDraws":true}',
    goal({}),
    goal({ rock: 0 }),
    goal({ rock: '2' }),
    goal({ rock: 11, paper: 10 }),
    goal({ lizard: 1 }),
    goal({ rock: 1, paper: 1 }, ['rock', 'rock']),
    goal({ rock: 1 }, ['rock', 'paper']),
    goal({ rock: 1 }, null, 1),
  ]) {
    assert.equal(parseGoal(wrong), null, wrong);
  }
});

test('each stop rule matches only the won bets that meet it', () => {
  const off = { win: false, onlyWins: false, winCounts: null };
  const counts = (text: string) => ({ ...off, winCounts: parseGoal(text) });
  const twoRocksOnePaper = counts(goal({ rock: 2, paper: 1 }, ['rock', 'paper']));
  for (const [guesses, opponents, stop, matched, more] of [
    ['rpp', 'spr', { ...off, win: true }, true],
    ['rpp', 'spr', { ...off, onlyWins: true }, false],
    ['rpp', 'srr', { ...off, onlyWins: true }, true],
    ['rrp', 'ssr', twoRocksOnePaper, true],
    ['prr', 'rss', twoRocksOnePaper, false],
    ['rrp', 'ssp', twoRocksOnePaper, false],
    ['rrp', 'ssr', twoRocksOnePaper, false, { active: true }],
    ['rrp', 'ssr', counts(goal({ rock: 2 })), false],
    ['rrp', 'ssp', counts(goal({ rock: 2 }, null, true)), true],
    ['rp', 'rp', { ...off, win: true }, false, { payoutMultiplier: 0.98 }],
  ] as [string, string, StopOptions, boolean, object?][]) {
    const state = { rounds: hands(opponents), playerRounds: hands(guesses) };
    const bet = { id: 'a', active: false, payoutMultiplier: 3.92, state, ...more };
    const rounds = readRounds(hands(guesses), state.rounds, state.playerRounds);
    const rule = judgeBet(bet, hands(guesses), rounds, stop);
    assert.deepEqual(rule, { enabled: true, matched }, `${guesses} ${opponents} ${JSON.stringify(stop)}`);
    assert.equal(judgeBet({ ...bet, payoutMultiplier: 0 }, hands(guesses), rounds, stop).matched, false);
  }
});
