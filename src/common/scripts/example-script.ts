/*
 * Writes the example script of a game as text, in two forms: one with variables and `bot`, one
 * with hook functions. Both take the game from getScriptGame and its example from the catalog, and
 * share the heading, the constants and the helpers. They differ in how settings are named and how
 * an action or a stop is returned, and fill adapts the goal line to that. An unknown game gives an
 * empty string.
 */
import { isRecord, own } from '../json.ts';
import { getScriptGame, type ScriptGame } from './catalog/checks.ts';
import type { Example } from './catalog/example.ts';

const BET_USD = 0.01;

/** Returns the value as JavaScript code. */
export function write(value: unknown): string {
  // Members are written by the same function, so nested lists and records come out as one line: {
  // a: [1, 'x'] } keeps its shape.
  if (Array.isArray(value)) return `[${value.map(write).join(', ')}]`;
  if (isRecord(value)) {
    const members = Object.entries(value).map(([name, member]) => `${name}: ${write(member)}`);
    return members.length ? `{ ${members.join(', ')} }` : '{}';
  }
  return typeof value === 'string' ? `'${value}'` : String(value);
}

/**
 * Each text becomes one comment line of the script, so it must not contain a line break; what
 * follows the break would be read as code.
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
 * BET_USD comes first because the lines for the stake use it. A constant of the same name in the
 * example would replace its value.
 */
function constantsOf({ constants = {} }: Example): string[] {
  return Object.entries({ BET_USD, ...constants }).map(([name, value]) => `const ${name} = ${write(value)};`);
}

/** The two forms of script share some lines. This replaces `$win` and the names of settings in them. */
function fill(line: string, win: string, nameOf: (setting: string) => string): string {
  // With a setting rolls that scripts call rounds, `$rolls` becomes rounds in the form with
  // variables and context.settings.rolls in the form with hooks. `$win` is kept apart, so no
  // setting can be reached by that name.
  return line.replace(/\$(\w+)/g, (_, name: string) => (name === 'win' ? win : nameOf(name)));
}

/**
 * Undefined marks a line to leave out, such as the report of an example that has none, while an
 * empty string stays as a blank line.
 */
function textOf(lines: readonly (string | undefined)[]): string {
  return `${lines.filter((line) => line !== undefined).join('\n')}\n`;
}

/** Returns the example script of a game, written with variables and `bot`. */
export function getTemplate(name: string): string {
  const found = getScriptGame(name);
  if (!found) return '';
  const { game, title, starterSettings, variables, example } = found;
  const { action, helpers, sets } = example;
  const nameOf = (setting: string) => variables.names?.[setting] ?? setting;
  // The amount is set before the lines of `sets`, so that those can use it. The helpers can stand
  // last if they are function declarations, since JavaScript hoists these.
  return textOf([
    ...headOf(title, example),
    `gameName = '${game.id}';`,
    ...constantsOf(example),
    "// USD in the wallet's own currency, rounded up to its smallest unit.",
    "amount = fiatToAmount(BET_USD, 'USD');",
    "mode = 'slow'; // 'fast' does not wait for each result, where the game allows it",
    '',
    ...(sets ??
      Object.entries(starterSettings).map(([setting, value]) => `${nameOf(setting)} = ${write(value)};`)),
    ...(action
      ? ['', '// The next action of an open hand.', `bot.onRound((bet, playerHandIndex) => ${action});`]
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
  // The bets of Slide hold stakes that must be worked out when the script runs. They are therefore
  // written as code, as write would put such an expression in quotes.
  if (game.id !== 'slide') return write(starterSettings);
  const stake = "fiatToAmount(BET_USD, 'USD')";
  return `{ bets: [{ amount: ${stake}, multiplier: 2 }, { amount: ${stake} * 2, multiplier: 3 }] }`;
}

/** How `decideAction` returns the action, in games where it needs more than a name. */
const NATIVE_ACTIONS: Readonly<Record<string, (action: string) => string[]>> = {
  // The action yields the kept cards, but the hook returns positions that count from 1. Keeping
  // the first and fourth card gives hold [1, 4].
  videopoker: (action) => [
    `  const kept = ${action};`,
    "  return { action: 'draw', hold: kept.map((card) => bet.state.initialHand.indexOf(card) + 1) };",
  ],
};

/** Returns the same example with hook functions. Only tests use it, to play every game in this form too. */
export function getNativeTemplate(name: string): string {
  const found = getScriptGame(name);
  if (!found) return '';
  const { game, title, example } = found;
  const { action, helpers } = example;
  // In other games the action is an expression for the name of the move, so it only needs to be
  // wrapped in an object.
  const act = own(NATIVE_ACTIONS, game.id) ?? ((line: string) => [`  return { action: ${line} };`]);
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
          '// The next action of an open hand.',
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
