import { fieldsOf } from '../../common/json.ts';

export interface UpdateManifest {
  readonly version: string;
  readonly url: string;
  readonly title: string;
  readonly notes: string;
  readonly changelog: readonly string[];
}

/** Reads the manifest of the update server. Missing texts become empty. */
export function normalizeUpdatePayload(manifest: unknown, defaultInstaller: string): UpdateManifest {
  const { version, url, title, notes, changelog } = fieldsOf(manifest);
  return {
    version: textOf(version),
    url: textOf(url) || defaultInstaller,
    title: textOf(title),
    notes: textOf(notes),
    changelog: Array.isArray(changelog) ? changelog.map(textOf).filter(Boolean) : [],
  };
}

/** Returns 1 if `a` is newer, -1 if `b` is newer, otherwise 0. Each part counts by its leading digits. */
export function compareVersions(a: string, b: string): 1 | -1 | 0 {
  const pieces = [a, b].map((version) => version.split('.').map((piece) => Number.parseInt(piece, 10) || 0));
  const [first = [], second = []] = pieces;
  for (let i = 0; i < Math.max(first.length, second.length); i++) {
    const difference = (first[i] ?? 0) - (second[i] ?? 0);
    if (difference) return difference > 0 ? 1 : -1;
  }
  return 0;
}

function textOf(value: unknown): string {
  return value === undefined || value === null ? '' : String(value).trim();
}
