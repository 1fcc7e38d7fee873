export interface Selected {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** Replaces a part of the text. */
export interface Change {
  readonly from: number;
  readonly to: number;
  readonly text: string;
  /** True: the new text is selected. False: the caret stands behind it. */
  readonly isSelected: boolean;
}

const INDENT = '  ';

/** Moves the selected lines two spaces to the right, or back. Without a selection, indents at the caret. */
export function indent({ text, start, end }: Selected, isBack: boolean): Change {
  const isSelected = start !== end;
  if (!isSelected && !isBack) return { from: start, to: end, text: INDENT, isSelected };
  const from = text.lastIndexOf('\n', start - 1) + 1;
  const lines = text.slice(from, end).split('\n');
  const moved = lines.map((line) => (isBack ? line.replace(/^ {1,2}/, '') : INDENT + line)).join('\n');
  return { from, to: end, text: moved, isSelected };
}

const CALLBACK = ' => {\n  \n});';

/** In the order in which they are offered. */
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

/** Returns the completions of the word before the caret, and where this word begins. */
export function complete({ text, start }: Selected): {
  readonly from: number;
  readonly offered: readonly string[];
} {
  const word = /[a-z_$][\w$.]*$/i.exec(text.slice(0, start))?.[0] ?? '';
  const offered = COMPLETIONS.filter((entry) => entry.toLowerCase().startsWith(word.toLowerCase()));
  return { from: start - word.length, offered: offered.slice(0, MAX_OFFERED) };
}
