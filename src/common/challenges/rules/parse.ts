import { GAMES, getGame } from '../../games.ts';
import { MINIMUM_BET } from '../announcement.ts';
import { wantsBetId } from '../bet-id.ts';
import type { ChallengeGame } from '../challenge.ts';
import type { ChallengeGameId, ChallengeRuleConfig } from '../rule.ts';
import { normalizeText, stripTrailingHandleLine } from '../text.ts';
import { readBetId } from './bet-id.ts';
import { foldColours, readColourPattern } from './diamonds.ts';
import { readHilo } from './hilo.ts';
import { readMoveSequence, readMoves } from './moves.ts';
import { readMultipliers } from './multipliers.ts';
import { readHands } from './poker.ts';
import { RuleReading } from './reading.ts';
import { readResults } from './results.ts';
import { readChoices, readLevels } from './settings.ts';
import { OWN_PHRASES } from './single-games.ts';

export interface ParsedRules {
  /** Null: a person must read the rules. */
  readonly config: ChallengeRuleConfig | null;
  readonly reasons: readonly string[];
}

/** Rules have a few hundred characters. A much longer text is something else. */
const LONGEST_RULES = 4000;

const NUMBER_WORDS =
  'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen twenty'.split(
    ' ',
  );
const COUNTED =
  '(?:rows?|segments?|moles?|mines?|diamonds?|rounds?|eggs?|flips?|times|hits|wins|numbers?|rocks?|papers?|scissors?)';
const NUMBER_WORD = new RegExp(`\\b(${NUMBER_WORDS.join('|')})(?= ${COUNTED}\\b)`, 'gi');

/** Words that have no meaning of their own after all phrases have been read. */
const FILLERS =
  'earn win winning hit hitting land landing get getting receive claim unpack unpacking whack whacking collect ' +
  'collecting reveal revealing find finding uncover uncovering draw drawing make making obtain achieve cashout a ' +
  'an the any other and but of to in on at by for from with as be must should is that which it this your exactly ' +
  'exact card cards hand round bet game multiplier total combined sum individual times time choose use select set ' +
  'settings sequence order successfully opening after';
const FILLER = new RegExp(
  `(?<![\\p{L}\\p{N}])(?:cash out|${FILLERS.replaceAll(' ', '|')})(?![\\p{L}\\p{N}])`,
  'giu',
);

/** In these games, the emoji mean a colour, a move or a side of a coin. In other games, they mean nothing. */
const SPEAKING_SIGNS: Partial<Record<ChallengeGameId, RegExp>> = {
  diamonds: /[🔴🟢🔵🟡🟣🟠]/u,
  rockpaperscissors: /[🪨📜📄📃✂]/u,
  flip: /[🟡🔷]/u,
};

/**
 * Turns the written rules of a game into rules that the program can follow. Each phrase removes its words
 * from the text, so the order matters: longer and rarer phrases come first.
 */
export function parseGameRules(
  record: Pick<ChallengeGame, 'game' | 'name' | 'rules' | 'minUSD'>,
): ParsedRules {
  const game = record.game ?? normalizeGame(record.name);
  if (!game) return { config: null, reasons: [] };
  const rules = stripTrailingHandleLine(normalizeText(record.rules));
  if (rules.length > LONGEST_RULES) return { config: null, reasons: ['unsupported-rules'] };

  const reading = startReading(game, rules);
  const mustWin = reading.says(
    'win [a | an | the] bet',
    'winning [a | an | the] bet',
    'bet (must | should) [be] (win | winning | won)',
  );
  readBetId(reading);
  dropPrizes(reading);
  dropGameName(reading, record.name);

  const checkMoves = game === 'rockpaperscissors' ? readMoves(reading) : null;
  OWN_PHRASES[game]?.(reading);
  readMultipliers(reading);
  readLevels(reading);
  readChoices(reading);
  readHands(reading);
  const checkCards = game === 'hilo' ? readHilo(reading) : null;
  if (game === 'diamonds') readColourPattern(reading);
  if (game === 'rockpaperscissors') readMoveSequence(reading);
  readResults(reading, { mustWin });
  checkMoves?.();
  checkCards?.();
  return conclude(reading, record.minUSD);
}

/** Whether a text that belongs to no single game has conditions for the public number of the bet. */
export function namesBetId(text: string): boolean {
  if (text.length > LONGEST_RULES) return true;
  const reading = startReading('dice', text);
  readBetId(reading);
  return wantsBetId(reading.config) || reading.reasons.length > 0;
}

function startReading(game: ChallengeGameId, rules: string): RuleReading {
  const reading = new RuleReading(game, joinLines(rules).trim());
  foldWords(reading);
  return reading;
}

/**
 * Each rule has its own line. A line is joined to the one before if that ends with a comma or "and", or if
 * the line begins with a small letter.
 */
function joinLines(text: string): string {
  return text.replace(/(?<=[,:]|\b(?:and|or|with))\n+|\n+(?=\p{Ll})/gu, ' ').replace(/\n+/g, '\n');
}

/** Returns the game that a name in an announcement means. */
export function normalizeGame(name: unknown): ChallengeGameId | null {
  return (getGame(name, 'announcement')?.id as ChallengeGameId | undefined) ?? null;
}

function foldWords(reading: RuleReading): void {
  // Removes quotation marks, but keeps apostrophes within words.
  reading.rewrite(/["“”„]|(?<![\p{L}\p{N}])['‘’]|['’](?!\p{L})/gu, '');
  if (reading.game === 'diamonds') foldColours(reading);
  reading.text = reading.text.replace(NUMBER_WORD, (word) =>
    String(NUMBER_WORDS.indexOf(word.toLowerCase()) + 1),
  );
  reading.rewrite(/(\d),(\d{1,2})(?= ?[x×](?:[\s.,!;)]|$))/gi, '$1.$2');
  // In '🚫 No skips', the sign only repeats the word.
  reading.rewrite(/[🚫⛔❌]\uFE0F?\s*(?=(?:no|without|do not|don['’]t|skipping|draws) \p{L})/giu, '');
  reading.rewrite('multi', 'multiplier ');
  reading.rewrite("that's", 'that is ');
}

/** Removes the prizes, and the minimum bet, which is read elsewhere. */
function dropPrizes(reading: RuleReading): void {
  reading.take(`${MINIMUM_BET} [usd] $ {AMOUNT} [usd] [[\\(] or equivalent in any currency [\\)]] [.]`);
  const win = '(earn | win | get | receive | claim)';
  reading.take(`${win} $ {AMOUNT} [usd] [prize]`);
  reading.take(`${win} {AMOUNT} $ [usd] [prize]`);
}

function dropGameName(reading: RuleReading, announced: string): void {
  const { game } = reading;
  const title = GAMES.find(({ id }) => id === game)?.title ?? game;
  const names = new Set([title, ...(normalizeGame(announced) === game ? [announced.trim()] : [])]);
  // In "With Blackjack", the name is a hand. In "Mines: 3", it is a setting.
  const lead = `in|on|at|playing${game === 'blackjack' ? '' : '|play|with|for'}`;
  const isSetting = game === 'mines' || game === 'moles' ? '(?! ?\\d)' : '';
  for (const name of names) {
    const literal = name.replace(/[$^*+?.\\/()[\]{}|]/g, '\\$&').replace(/\s+/g, '\\s*');
    reading.take(new RegExp(`\\b(?:${lead}) (?:the )?${literal}(?![\\p{L}\\p{N}])`, 'giu'));
    reading.take(new RegExp(`(?<![\\p{L}\\p{N}])${literal} ?[:|-]${isSetting}`, 'iu'));
  }
}

function conclude(reading: RuleReading, minUSD: number | null): ParsedRules {
  const { game, goal, config } = reading;
  const goals = { ...goal, requireWin: undefined, noSkips: undefined, onlyWins: undefined };
  const hasGoal = config.rarity !== undefined || Object.values(goals).some((value) => value !== undefined);
  const left = reading.text.replace(FILLER, ' ').replace(/[^\p{L}\p{N}<>=%+]/gu, '');
  const hasUnreadSigns =
    /[🚫⛔❌]/u.test(reading.text) ||
    (SPEAKING_SIGNS[game]?.test(reading.text) &&
      !(goal.sequence ?? goal.handCounts ?? goal.colorCounts ?? goal.sameColor));
  if (!hasGoal || left || hasUnreadSigns) reading.doubt('unsupported-rules');

  if (reading.reasons.length > 0) return { config: null, reasons: [...new Set(reading.reasons)] };
  const isKnown = typeof minUSD === 'number' && Number.isFinite(minUSD) && minUSD > 0;
  const { betId, ...settings } = config;
  return {
    config: { ...settings, stop: goal, ...(betId && { betId }), minUSD: isKnown ? minUSD : null },
    reasons: isKnown ? [] : ['minimum-bet-unconfirmed'],
  };
}
