/** A text with its selection. Each of these functions gives another one in its place. */
export interface Selected {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

const INDENT = '  ';

/** Puts a text in the place of everything from `from` to the selection's end, and the caret behind it. */
export function insert({ text, end }: Selected, from: number, inserted: string): Selected {
  const caret = from + inserted.length;
  return { text: text.slice(0, from) + inserted + text.slice(end), start: caret, end: caret };
}

/** Moves the caret, or the selected lines, two spaces to the right, or the lines back to the left. */
export function indent(selected: Selected, isBack: boolean): Selected {
  const { text, start, end } = selected;
  if (start === end && !isBack) return insert(selected, start, INDENT);
  const from = text.lastIndexOf('\n', start - 1) + 1;
  const lines = text.slice(from, end).split('\n');
  const moved = lines.map((line) => (isBack ? line.replace(/^ {1,2}/, '') : INDENT + line)).join('\n');
  return { text: text.slice(0, from) + moved + text.slice(end), start: from, end: from + moved.length };
}

const CALLBACK = ' => {\n  \n});';

/** What a script is made of, in the order in which it is offered. */
export const COMPLETIONS: readonly string[] = [
  'gameName = ',
  'amount = ',
  'target = ',
  'betHigh = true;',
  "mode = 'fast';",
  'difficulty = ',
  'risk = ',
  'lookupBetIds = true;',
  `bot.onBet(async (bet)${CALLBACK}`,
  `bot.onRound((bet)${CALLBACK}`,
  `bot.onStop((isManual)${CALLBACK}`,
  'bot.stop();',
  'bot.pause();',
  'bot.resume();',
  'bot.start();',
  'lastBet',
  'betNumber',
  'balance',
  'profit',
  'wagered',
  'exchangeRate()',
  'log()',
  "fiatToAmount(0.01, 'USD')",
];
const MAX_OFFERED = 10;

/** The completions of the word before the caret, and where that begins. */
export function complete({ text, start }: Selected): {
  readonly from: number;
  readonly offered: readonly string[];
} {
  const word = /[a-z_$][\w$.]*$/i.exec(text.slice(0, start))?.[0] ?? '';
  const offered = COMPLETIONS.filter((entry) => entry.toLowerCase().startsWith(word.toLowerCase()));
  return { from: start - word.length, offered: offered.slice(0, MAX_OFFERED) };
}
