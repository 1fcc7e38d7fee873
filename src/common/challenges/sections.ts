import { GAMES } from '../games.ts';
import { findGameHeadings } from './announcement.ts';
import type { ChallengeGame } from './challenge.ts';
import type { ChallengeGameId } from './rule.ts';
import { namesBetId, normalizeGame, parseGameRules } from './rules/parse.ts';
import { DECORATION, stripTrailingHandleLine } from './text.ts';

const CAPACITY = 5;
const FINISHED = /^[ \t]*status\s*:?\s*\.?\s*(?:finished|ended|finish)[\s!.]*$/im;
/** A ✅ for each winner. */
const MARKED_WINNERS = /winners\s*:?\s*((?:[✅❌]\uFE0F? *)+)/iu;
const PLACEHOLDER = /^(?:in ?coming|pending|coming soon|to be (?:announced|revealed)|tba|n\/?a)[.!]*$/i;

/** Returns the games in a message, each with its rules, and the doubts about the message itself. */
export function parseGameSections(
  text: string,
  minUSD: number | null,
): { readonly games: readonly ChallengeGame[]; readonly reasons: readonly string[] } {
  const headings = findGameHeadings(text);
  const sections = headings.map((heading, place) => ({
    ...heading,
    body: text.slice(heading.end, headings[place + 1]?.start),
  }));
  const games = new Map<number, ChallengeGame>();
  const reasons: string[] = [];
  // A condition for the bet IDs of all games stands before the first game, or after the last one.
  const shared = [text.slice(0, headings[0]?.start), ...sections.map(findRemarks)];
  if (shared.some(namesBetId)) reasons.push('shared-rules');
  for (const { index, title, body } of sections) {
    if (index < 1 || index > 3 || games.has(index)) reasons.push('ambiguous-game-sections');
    else games.set(index, readSection(index, title, body, minUSD));
  }
  return { games: [...games.values()].sort((a, b) => a.index - b.index), reasons };
}

function readSection(index: number, title: string, body: string, minUSD: number | null): ChallengeGame {
  const { name, game, inlineRule } = readSectionHeading(title);
  const text = `${inlineRule}\n${body}`;
  const tallies = new Set(
    [...text.matchAll(/winners\s*:?\s*\(?\s*(\d+)\s*\/\s*(\d+)/gi)].map(
      ([, won, places]) => `${won}/${places}`,
    ),
  );
  const marks = MARKED_WINNERS.exec(text)?.[1];
  if (marks && !tallies.size) tallies.add(`${marks.split('✅').length - 1}/${CAPACITY}`);
  const [winners = null, capacity = CAPACITY] = [...tallies][0]?.split('/').map(Number) ?? [];
  const isFull = tallies.size === 1 && winners === CAPACITY && capacity === CAPACITY;
  const finished = FINISHED.test(text) || isFull;
  const rules = cleanRulesText(text);
  const pending = !game && PLACEHOLDER.test(name) && !rules && !finished && !winners;

  const doubts: string[] = [];
  if (tallies.size > 1 || capacity !== CAPACITY || (winners ?? 0) > capacity)
    doubts.push('invalid-winner-count');
  if (!game && !pending) doubts.push('unknown-game');
  const record = { index, name, game, winners, capacity, finished, pending, rules, minUSD };
  const { config, reasons } = parseGameRules(record);
  return { ...record, config, reviewReasons: [...doubts, ...reasons] };
}

/** The heading is the name of the game, or a rule that contains the name: 'Earn 5x in Plinko'. */
export function readSectionHeading(title: string): {
  readonly name: string;
  readonly game: ChallengeGameId | null;
  readonly inlineRule: string;
} {
  const game = normalizeGame(title);
  if (game || !/^(?:earn|win|get|claim|hit)\b/i.test(title)) return { name: title, game, inlineRule: '' };
  const named = GAMES.filter(
    ({ id, title: name }) =>
      normalizeGame(id) &&
      new RegExp(`\\b(?:in|on|at|playing)\\s+(?:the\\s+)?${name.replaceAll(' ', '\\s*')}\\b`, 'i').test(
        title,
      ),
  );
  const [only] = named;
  if (!only || named.length > 1) return { name: title, game: null, inlineRule: '' };
  return { name: only.title, game: normalizeGame(only.id), inlineRule: title };
}

const AFTER_RULES = new RegExp(
  `^${DECORATION}(?:winners\\s+(?:and|&)\\s+prizes|winners\\s+here|(?:the\\s+)?(?:stake\\s+)?(?:vizirivar\\s+|originals\\s+)?` +
    'challenge\\s+(?:has|had|is|ends?|ended|finished)|do\\s+not\\s+click\\s+telegram\\s+ads|challenge\\s+status)\\b',
  'imu',
);
const STATUS_LINE =
  /^[ \t]*status\s*:?\s*\.?\s*(?:finished|ended|finish|ongoing|active|to be revealed)[\s!.]*$/i;
const WINNERS_LINE = new RegExp(
  `^${DECORATION}winners\\s*:?\\s*(?:\\(?\\s*\\d+\\s*/\\s*\\d+\\s*\\)?)?\\s*:?\\s*(.*)$`,
  'iu',
);
/** Marks for the places that are won and still open, or nothing. */
const TALLY = /^(?:[✅❌]\uFE0F?|\s)*$/u;
const HANDLE = '@?[\\p{L}\\p{N}_][\\p{L}\\p{N}_.-]{0,31}';
const NUMBERED_WINNER = new RegExp(
  `^\\s*[1-5][.)]\\s*${HANDLE}(?:\\s*[-:|]?\\s*(?:casino:)?\\d+)?\\s*$`,
  'iu',
);
const HANDLES = new RegExp(`^\\s*${HANDLE}(?:\\s*,\\s*${HANDLE})*\\s*$`, 'u');
/** These words are parts of a rule. A list of winners never has them. */
const RULE_ITEM =
  /^(?:\d+|[ajqk]|red|green|blue|yellow|orange|pink|purple|cyan|rock|paper|scissors|odd|even|hit|stand|double|split|win|lose|not|never|low|easy|medium|high|hard|expert|master)$/i;

function isHandleList(line: string): boolean {
  return HANDLES.test(line) && !line.split(',').some((item) => RULE_ITEM.test(item.trim().replace(/^@/, '')));
}

/** Words like 'in all games'. A condition for the bet IDs of all games may follow the rules of the last one. */
const FOR_ALL_GAMES = /\b(?:(?:all|every|each)\b.*\bgames|(?:every|each)(?: \w+){0,2} game)\b/i;

/** Words of a sentence that speaks of all games and is no rule, for example about the end of the challenge. */
const NO_RULE = /\b(?:ends (?:when|once|after)|finished|winners?|luck)\b/i;

/** Returns the text of a section that is not about its game. It follows the rules, or a game that is to come. */
function findRemarks({ title, body }: { readonly title: string; readonly body: string }): string {
  const end = body.search(AFTER_RULES);
  const rules = end < 0 ? body : body.slice(0, end);
  const footer = body.slice(rules.length);
  const isShared =
    FOR_ALL_GAMES.test(rules) ||
    footer.split(/[.!?]\s|\n/).some((sentence) => FOR_ALL_GAMES.test(sentence) && !NO_RULE.test(sentence));
  return PLACEHOLDER.test(title) || isShared ? body : footer;
}

/** Returns the rules of a section, without its winners and its status. */
export function cleanRulesText(section: string): string {
  const text = stripTrailingHandleLine(section);
  const end = text.search(AFTER_RULES);
  const lines = (end < 0 ? text : text.slice(0, end)).split('\n');
  let areWinnersSeen = false;
  const kept = lines.flatMap((line) => {
    if (STATUS_LINE.test(line)) return [];
    const winners = WINNERS_LINE.exec(line);
    if (winners) {
      areWinnersSeen = true;
      const tail = winners[1]?.trim() ?? '';
      return TALLY.test(tail) || isHandleList(tail) ? [] : [tail];
    }
    return areWinnersSeen && (NUMBERED_WINNER.test(line) || isHandleList(line)) ? [] : [line];
  });
  return kept.join('\n').trim();
}
