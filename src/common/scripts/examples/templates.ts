/*
 * Writes the example script of a game from its entry in EXAMPLES and its starter settings.
 * getTemplate uses variables and `bot`, getNativeTemplate uses hook functions, and both build a
 * list of lines that textOf joins. The two tables at the top cover the games whose variables
 * differ from their settings: one changes a name, the other replaces the lines that set the
 * variables. A name that getScriptGame does not find gives an empty string.
 */
import type { GameId } from '../../games.ts';
import { isRecord, own } from '../../json.ts';
import { getScriptGame, type ScriptGame } from '../catalog/checks.ts';
import { EXAMPLES, type Example } from './goals.ts';

const BET_USD = 0.01;

/** Where a variable of a script has another name than the setting that it makes. */
const VARIABLE_NAMES: { readonly [id in GameId]?: Readonly<Record<string, string>> } = {
  limbo: { multiplier: 'target' },
  drill: { multiplier: 'target' },
  snake: { rolls: 'rounds' },
  mines: { tiles: 'fields' },
  moles: { moles: 'molesCount' },
  dragontower: { columns: 'tiles' },
};

/** Lines that set a game's variables where they are no copy of its settings. */
const VARIABLE_LINES: { readonly [id in GameId]?: readonly string[] } = {
  dice: ['target = 2;', 'betHigh = true;'],
  roulette: ['selection = { colorRed: amount };'],
  baccarat: ['playerBetSize = amount;', 'bankerBetSize = 0;', 'tieBetSize = 0;'],
  flip: ["pattern = ['h', 't', 'h'];"],
  rockpaperscissors: ["pattern = ['R', 'P', 'S'];"],
  limbo: ['target = 2;', 'extraBet = false;', 'extraTarget = 10;'],
  slide: ['bets = [', '  { amount, multiplier: 2 },', '  { amount: amount * 2, multiplier: 3 },', '];'],
};

/** The value as a player would write it. */
function write(value: unknown): string {
  // Recursion keeps the nesting, so the starter value [1, 2] of a setting becomes the text [1, 2]
  // and a string inside a list gets its own quotes.
  if (Array.isArray(value)) return `[${value.map(write).join(', ')}]`;
  if (isRecord(value)) {
    const members = Object.entries(value).map(([name, member]) => `${name}: ${write(member)}`);
    return members.length ? `{ ${members.join(', ')} }` : '{}';
  }
  return typeof value === 'string' ? `'${value}'` : String(value);
}

/**
 * The blank entry at the end separates the heading from the code, and textOf keeps it because it
 * is an empty string and not undefined.
 */
function headOf(title: string, { goal, explanation, editTips }: Example): string[] {
  return [
    `// ${title}`,
    `// ${goal}`,
    `// ${explanation}`,
    '//',
    ...editTips.map((tip) => `// Try: ${tip}`),
    '',
  ];
}

/**
 * For hilo this gives `const BET_USD = 0.01;` and then `const CARD_TARGET = 3;`, ready for the
 * helper that reads it.
 */
function constantsOf({ constants = {} }: Example): string[] {
  return Object.entries({ BET_USD, ...constants }).map(([name, value]) => `const ${name} = ${write(value)};`);
}

/** Puts the names of one form of script into the lines that both share. */
function fill(line: string, win: string, nameOf: (setting: string) => string): string {
  // In mines, `$tiles.every` becomes `fields.every` for variables and
  // `context.settings.tiles.every` for hooks. The pattern takes the whole word after the dollar
  // sign, so `$window` would not be mistaken for `$win`.
  return line.replace(/\$(\w+)/g, (_, name: string) => (name === 'win' ? win : nameOf(name)));
}

/**
 * An example without a report yields undefined for that line, which is dropped here instead of
 * leaving a gap.
 */
function textOf(lines: readonly (string | undefined)[]): string {
  return `${lines.filter((line) => line !== undefined).join('\n')}\n`;
}

/** The example of a game, written with variables and `bot`. */
export function getTemplate(name: string): string {
  const found = getScriptGame(name);
  if (!found) return '';
  const { game, title, starterSettings } = found;
  const example = EXAMPLES[game.id];
  // A setting that is not in the table keeps its name. The same function serves the assignments
  // and the goal line, so both speak of the same variable.
  const nameOf = (setting: string) => VARIABLE_NAMES[game.id]?.[setting] ?? setting;
  const { action, helpers } = example;
  // The amount has to be set before the lines of VARIABLE_LINES, since those of roulette, baccarat
  // and slide read it. Such lines replace the starter settings altogether, so they must set each
  // variable that the goal line needs, as `pattern` in rock paper scissors.
  return textOf([
    ...headOf(title, example),
    `gameName = '${game.id}';`,
    ...constantsOf(example),
    "// USD in the wallet's own currency, rounded up to its smallest unit.",
    "amount = fiatToAmount(BET_USD, 'USD');",
    "mode = 'slow'; // 'fast' does not wait for each result, where the game allows it",
    '',
    ...(VARIABLE_LINES[game.id] ??
      Object.entries(starterSettings).map(([setting, value]) => `${nameOf(setting)} = ${write(value)};`)),
    ...(action
      ? ['', '// The next action of an open round.', `bot.onRound((bet, playerHandIndex) => ${action});`]
      : []),
    '',
    '// After each bet.',
    'bot.onBet((bet) => {',
    example.report && `  ${example.report}`,
    `  if (${fill(example.until, 'bet.win', nameOf)}) bot.stop();`,
    '});',
    ...(helpers ? ['', helpers] : []),
  ]);
}

function nativeSettings({ game, starterSettings }: ScriptGame): string {
  // The stakes of Slide are calls that run in the script, so this is code and not a written value.
  // With BET_USD at 0.01 the second bet stakes twice the amount of the first.
  if (game.id !== 'slide') return write(starterSettings);
  const stake = "fiatToAmount(BET_USD, 'USD')";
  return `{ bets: [{ amount: ${stake}, multiplier: 2 }, { amount: ${stake} * 2, multiplier: 3 }] }`;
}

/** How hook functions give the action that the shared line chooses. */
const NATIVE_ACTIONS: Readonly<Record<string, (action: string) => string[]>> = {
  // The shared action filters the dealt cards, so indexOf finds the same objects again. With a
  // pair at the second and fifth card, it gives 1 and 4, and hold becomes [2, 5].
  videopoker: (action) => [
    `  const kept = ${action};`,
    "  return { action: 'draw', hold: kept.map((card) => bet.state.initialHand.indexOf(card) + 1) };",
  ],
};

/** The same example, written with hook functions. */
export function getNativeTemplate(name: string): string {
  const found = getScriptGame(name);
  if (!found) return '';
  const { game, title } = found;
  const example = EXAMPLES[game.id];
  const { action, helpers } = example;
  // Blackjack takes this path: its condition picks 'hit' or 'stand', and the hook returns that as
  // the action of an object.
  const act = own(NATIVE_ACTIONS, game.id) ?? ((line: string) => [`  return { action: ${line} };`]);
  // Slide gets no amount of its own here, because each of its bets carries one. The hand index is
  // declared just where the action mentions it; the other form receives it as a parameter of
  // bot.onRound.
  return textOf([
    ...headOf(title, example),
    ...constantsOf(example),
    '',
    'function beforeBet(context) {',
    '  return {',
    game.id === 'slide' ? undefined : "    amount: money.fiat(BET_USD, 'USD'),",
    `    settings: ${nativeSettings(found)},`,
    "    mode: 'slow',",
    '  };',
    '}',
    ...(action
      ? [
          '',
          '// The next action of an open round.',
          'function decideAction(context) {',
          '  const bet = context.round;',
          ...(action.includes('playerHandIndex')
            ? ['  const playerHandIndex = bet.activeHandIndex || 0;']
            : []),
          ...act(action),
          '}',
        ]
      : []),
    '',
    '// After each bet.',
    'function afterBet(context, bet) {',
    example.report && `  ${example.report}`,
    `  return { stop: ${fill(example.until, "bet.outcome === 'win'", (setting) => `context.settings.${setting}`)} };`,
    '}',
    ...(helpers ? ['', helpers] : []),
  ]);
}
