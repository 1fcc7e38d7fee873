import assert from 'node:assert/strict';
import { test } from 'node:test';
import { GAMES, getGame, HOME_CARDS, RESULT_KEYS, type Speaker } from './games.ts';

test('the home screen offers sports and the 31 games, each once', () => {
  assert.equal(HOME_CARDS.length, 32);
  assert.equal(new Set(HOME_CARDS.map((card) => card.id)).size, 32);
  assert.deepEqual(HOME_CARDS[0], { id: 'sports', name: 'Sports' });
  assert.deepEqual(HOME_CARDS[18], { id: 'snakes', name: 'Snake' });
});

test('a name means a game as freely as its speaker may write it', () => {
  const cases: [name: unknown, speaker: Speaker, id: string | undefined][] = [
    ['Dragon Tower', 'casino', 'dragontower'],
    ['slots-samurai', 'casino', 'samurai'],
    ['primedice_x', 'casino', 'primedice'],
    ['video-poker', 'casino', 'videopoker'],
    ['coinflip', 'casino', undefined],
    ['ruleta', 'casino', undefined],
    ['sports', 'casino', undefined],
    ['constructor', 'casino', undefined],
    ['__proto__', 'casino', undefined],
    [`dice${' '.repeat(61)}`, 'casino', undefined],
    [null, 'casino', undefined],
    ['🎯 ¡Ruleta!', 'announcement', 'roulette'],
    ['Rock-Paper-Scissors', 'announcement', 'rockpaperscissors'],
    ['crash', 'announcement', undefined],
    ['Dragon-Tower', 'catalog', 'dragontower'],
    ['coinflip', 'catalog', undefined],
    ['CoinFlip', 'script', 'flip'],
    ['tower', 'script', 'dragontower'],
    [' dice', 'script', undefined],
  ];
  for (const [name, speaker, id] of cases) {
    assert.equal(getGame(name, speaker)?.id, id, `${speaker}: ${name}`);
  }
});

test('every name under which the casino returns a bet leads to its game', () => {
  const keysOf = Object.fromEntries(
    GAMES.map(({ id }) => [id, [...RESULT_KEYS].filter(([, game]) => game.id === id).map(([key]) => key)]),
  );
  assert.deepEqual(keysOf, {
    dice: ['diceRoll', 'diceBet'],
    primedice: ['primediceXBet', 'primediceBet'],
    diamonds: ['diamondsBet'],
    keno: ['kenoBet'],
    bars: ['barsBet'],
    tarot: ['tarotBet'],
    cases: ['casesBet'],
    wheel: ['wheelSpin'],
    roulette: ['rouletteBet'],
    baccarat: ['baccaratBet'],
    blackjack: ['blackjackBet', 'blackjackNext'],
    flip: ['flipBet'],
    rockpaperscissors: ['rockPaperScissorsBet'],
    limbo: ['limboBet'],
    crash: ['multiplayerCrashBet'],
    slide: ['slideBets'],
    drill: ['drillBet'],
    snake: ['snakesBet'],
    packs: ['packsBet'],
    darts: ['dartsBet'],
    videopoker: ['videoPokerBet', 'videoPokerNext'],
    hilo: ['hiloBet', 'hiloNext', 'hiloCashout'],
    tomeoflife: ['slotsTomeOfLifeBet'],
    scarab: ['slotsBet'],
    samurai: ['slotsSamuraiBet', 'slotsSamuraiNext'],
    mines: ['minesBet', 'minesNext', 'minesCashout'],
    chicken: ['chickenBet'],
    plinko: ['plinkoBet'],
    pump: ['pumpBet'],
    moles: ['molesAutobet'],
    dragontower: ['dragonTowerBet'],
  });
});
