// Checks that imports run only down, never in a circle of files or folders, and never between games.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const OUTSIDE = ['src/common', 'src/shell', 'src/main', 'src/window', 'simulator', 'practice', 'scripts'];
const MAY_IMPORT = {
  'src/common': ['src/common'],
  'src/shell': ['src/common', 'src/shell'],
  'src/main': ['src/common', 'src/shell', 'src/main'],
  'src/window': ['src/common', 'src/window'],
  // The practice casino has its own tables of the games, so that the tests notice a mistake in either copy.
  simulator: ['simulator'],
  practice: OUTSIDE,
  e2e: [...OUTSIDE, 'e2e'],
  bench: [...OUTSIDE, 'bench'],
};

const room = (path) => path.match(/^(src\/)?[^/]+/)[0];
const game = (path) => path.match(/^src\/window\/games\/([^/.]+)/)?.[1];
const nameOf = (path) => relative(root, path).replaceAll(sep, '/');
const faults = [];
const imports = new Map();

for (const folder of ['src', 'simulator', 'practice', 'e2e', 'bench']) {
  for (const entry of readdirSync(join(root, folder), { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || !entry.name.endsWith('.ts') || entry.name.endsWith('.test.ts')) continue;
    const file = nameOf(join(entry.parentPath ?? entry.path, entry.name));
    const text = readFileSync(join(root, file), 'utf8');
    const found = text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+\.(?:ts|mjs))'/g);
    const targets = [...found].map(([, path]) => nameOf(join(root, dirname(file), path)));
    imports.set(
      file,
      targets.filter((target) => target !== file),
    );
    for (const target of targets) {
      if (!MAY_IMPORT[room(file)].includes(room(target))) faults.push(`${file} may not import ${target}`);
      const [own, other] = [game(file), game(target)];
      if (own && other && own !== other && other !== 'kit')
        faults.push(`${file} may not import another game: ${target}`);
    }
    if (file.startsWith('src/common/') && /\b(document|window|process)\.\w|from 'node:/.test(text))
      faults.push(`${file} belongs to both sides and may use neither the document nor Node`);
  }
}

/** Reports each circle. `arrows` says which files or folders each one imports. */
function findCircles(arrows) {
  const cleared = new Set();
  const follow = (place, path) => {
    if (path.includes(place))
      faults.push(`A circle: ${[...path.slice(path.indexOf(place)), place].join(' > ')}`);
    else if (!cleared.has(place))
      for (const target of arrows.get(place) ?? []) follow(target, [...path, place]);
    cleared.add(place);
  };
  for (const place of arrows.keys()) follow(place, []);
}
findCircles(imports);

/** The kit counts as a folder of its own, below the games. */
const folder = (path) => path.match(/^src\/window\/games\/kit|^src\/[^/]+\/[^/]+|^[^/]+/)[0];
const floors = new Map();
for (const [file, targets] of imports) {
  const others = targets.map(folder).filter((target) => target !== folder(file));
  floors.set(folder(file), new Set([...(floors.get(folder(file)) ?? []), ...others]));
}
findCircles(floors);

if (faults.length) {
  console.error(faults.join('\n'));
  process.exit(1);
}
