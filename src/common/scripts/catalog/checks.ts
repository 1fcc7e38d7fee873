/*
 * Finds the catalog entry of a game and checks what a script gives against it. Settings are
 * tidied, checked one by one, completed from the starter settings and then checked together; an
 * action is checked against the fields of its own choice. Both checks return their faults instead
 * of throwing them, and callers tell the outcomes apart by `ok`.
 */
import { GAMES, type Game, getGame } from '../../games.ts';
import { isRecord, own } from '../../json.ts';
import type { BetSettings, RoundAction } from '../records.ts';
import { type Fieldset, findFaults } from '../schema.ts';
import type { CatalogEntry } from './entry.ts';
import { SCRIPT_GAMES } from './games.ts';

interface Refused {
  readonly ok: false;
  /** The first of `errors`. */
  readonly error: string;
  readonly errors: readonly string[];
}

export type SettingsCheck = { readonly ok: true; readonly settings: BetSettings } | Refused;
export type ActionCheck = { readonly ok: true; readonly action: RoundAction } | Refused;

export interface ScriptGame extends CatalogEntry {
  readonly game: Game;
  readonly title: string;
}

/**
 * The order of the spread matters: a title in the entry replaces the one from `GAMES`, and `game`
 * comes last.
 */
const ENTRIES: ReadonlyMap<Game, ScriptGame> = new Map(
  GAMES.map((game) => [game, { title: game.title, ...SCRIPT_GAMES[game.id], game }]),
);

export function getScriptGame(name: unknown): ScriptGame | null {
  const game = getGame(name, 'catalog');
  return (game && ENTRIES.get(game)) ?? null;
}

/**
 * Needs at least one fault, since `error` is taken from the first; callers test the length before.
 */
function refuse(errors: readonly string[]): Refused {
  return { ok: false, error: errors[0]!, errors };
}

function findSettingFaults({ fields, title }: ScriptGame, settings: BetSettings): string[] {
  return Object.entries(settings).flatMap(([name, value]) => {
    const field = own(fields, name);
    const path = `settings.${name}`;
    return field ? findFaults(value, field, path) : [`${path} is not supported for ${title}.`];
  });
}

/** Adds new settings to earlier ones. A new setting can remove others: a target replaces the multiplier. */
export function mergeSettings(name: string, previous: BetSettings, next: BetSettings): BetSettings {
  // An unknown game outdates nothing, so its settings are simply merged. For Dice, adding `{
  // target: 50 }` to the starter settings drops `multiplier` and keeps `condition`.
  const outdated = getScriptGame(name)?.outdates?.(next) ?? [];
  const kept = Object.entries(previous).filter(([setting]) => !outdated.includes(setting));
  return { ...Object.fromEntries(kept), ...next };
}

/** Adds the starter settings to those of a script, or returns everything that is wrong with them. */
export function validateSettings(name: string, settings: unknown): SettingsCheck {
  const entry = getScriptGame(name);
  if (!entry) return refuse(['Unsupported game.']);
  if (!isRecord(settings)) return refuse(['settings must be an object.']);
  // Tidying comes before the field checks, so that Flip's `' H '` is already `heads` when they
  // run.
  const given = entry.tidy?.(settings) ?? settings;
  const faults = findSettingFaults(entry, given);
  if (faults.length) return refuse(faults);
  const merged = mergeSettings(name, entry.starterSettings, given);
  // Looks at the merged settings, because a given value can conflict with a starter value. The
  // fields were checked first, so wrong types among the given ones do not get here.
  const conflicts = entry.check?.(merged as never) ?? [];
  return conflicts.length ? refuse(conflicts) : { ok: true, settings: merged };
}

/**
 * All fields of an action are required. Unknown names are reported before faulty or missing ones,
 * which decides what `error` says.
 */
function findActionFaults(fields: Fieldset, { action: _, ...given }: RoundAction): string[] {
  const unknown = Object.keys(given).filter((name) => !Object.hasOwn(fields, name));
  return [
    ...unknown.map((name) => `action.${name} is not supported.`),
    ...Object.entries(fields).flatMap(([name, field]) =>
      Object.hasOwn(given, name)
        ? findFaults(given[name], field, `action.${name}`)
        : [`action.${name} is required.`],
    ),
  ];
}

function isAction(value: unknown): value is RoundAction {
  return isRecord(value) && typeof value.action === 'string';
}

export function validateAction(name: string, action: unknown): ActionCheck {
  // `own` keeps inherited names such as `constructor` from passing as actions.
  const choice = isAction(action) && own(getScriptGame(name)?.actions ?? {}, action.action);
  if (!choice) return refuse(['Unsupported action for this game.']);
  const faults = findActionFaults(choice.fields ?? {}, action);
  return faults.length ? refuse(faults) : { ok: true, action };
}
