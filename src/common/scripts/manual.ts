/*
 * Turns the game catalog into the text of a Markdown page. One section is made per game, in
 * catalog order, and each helper returns blocks or lines that are joined further up, with blank
 * lines between blocks. Nothing is written to disk here: the caller gets the whole page as a
 * string.
 */
import type { CatalogEntry } from './catalog/entry.ts';
import { SCRIPT_GAMES } from './catalog/games.ts';
import { write } from './example-script.ts';
import type { Field } from './schema.ts';

const HEAD = `# The games, for scripts

For each game: the variables that a script can set, with their default values, and the fields of a result. [SCRIPTS.md](SCRIPTS.md) describes what is the same in every game. \`npm run format\` writes this page.`;

const code = (text: string) => `\`${text}\``;
/**
 * Gives the title and the bullets as two blocks. Without items it gives none, so that spreading
 * the result leaves no title above an empty list.
 */
const list = (title: string, items: readonly string[]) =>
  items.length ? [title, items.map((item) => `- ${item}`).join('\n')] : [];

/** Describes the values that a field allows. */
function valuesOf(field: Field): string {
  switch (field.type) {
    case 'number':
    case 'integer': {
      const { min, max, step } = field;
      // The largest safe integer stands for "no upper limit", so only the minimum is shown: "from
      // 1" instead of "1 to 9007199254740991".
      const range = max === Number.MAX_SAFE_INTEGER ? `from ${min}` : `${min} to ${max}`;
      return step ? `${range}, in steps of ${step}` : range;
    }
    case 'enum':
      return field.values.map((value) => code(write(value))).join(', ');
    case 'array':
      return `up to ${field.maxLength} of ${valuesOf(field.item)}`;
    case 'object':
      return code(`{ ${Object.keys(field.properties).join(', ')} }`);
  }
}

/**
 * The filter drops a missing description, which would otherwise leave a space at the end.
 */
const describeField = (field: Field) => [`${valuesOf(field)}.`, field.description].filter(Boolean).join(' ');

function describeVariables({ fields, variables }: CatalogEntry): readonly string[] {
  const { first, names = {}, about = {} } = variables;
  // `first` and `about` use the names of variables, but `fields` uses those of settings. This
  // gives each field its variable's name, or keeps its own if it has no other.
  const settings = Object.fromEntries(
    Object.entries(fields).map(([setting, field]) => [names[setting] ?? setting, field]),
  );
  return Object.entries(first).flatMap(([name, value]) => {
    const field = settings[name];
    // A text in `about` replaces the field's description. A variable with neither text nor field
    // is left out of the page.
    const text = about[name] ?? (field && describeField(field));
    return text ? `${code(value === undefined ? name : `${name} = ${write(value)}`)}: ${text}` : [];
  });
}

/** Describes the settings that have another name or other values in hook functions. */
function describeSettings({ fields, variables: { first, about = {} } }: CatalogEntry): readonly string[] {
  // A setting is listed if no variable has its name, or if `about` gives the variable of that name
  // a text of its own, which says nothing of the field's allowed values.
  const others = Object.entries(fields).filter(([setting]) => !(setting in first) || setting in about);
  return others.map(([setting, field]) => `${code(setting)}: ${describeField(field)}`);
}

function describeGame(id: string, entry: CatalogEntry): string {
  const { description, notes, resultFields, actions } = entry;
  const answers = Object.entries(actions).flatMap(([action, { constant, description }]) =>
    constant ? `${code(constant)} or ${code(write(action))}: ${description}` : [],
  );
  return [
    `## ${code(id)}`,
    [description, ...notes].join(' '),
    ...list('Variables:', describeVariables(entry)),
    ...list('In hook functions:', describeSettings(entry)),
    ...list('Answers of `bot.onRound`:', answers),
    `In \`bet\`: ${resultFields.map(code).join(', ')}.`,
  ].join('\n\n');
}

/** Writes the page that tells authors of scripts what they can set and read in each game. */
export function writeManual(): string {
  const games = Object.entries(SCRIPT_GAMES).map(([id, entry]) => describeGame(id, entry));
  return `${[HEAD, ...games].join('\n\n')}\n`;
}
