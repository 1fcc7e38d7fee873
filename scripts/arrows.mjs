// Imports run down only: common < shell < main, and window beside them on common alone. No game imports another.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const src = fileURLToPath(new URL('../src/', import.meta.url));
const MAY_IMPORT = {
  common: ['common'],
  shell: ['common', 'shell'],
  main: ['common', 'shell', 'main'],
  window: ['common', 'window'],
};

const room = (path) => path.match(/^window\/games\/([^/.]+)/)?.[1];
const nameOf = (path) => relative(src, path).replaceAll(sep, '/');
const faults = [];

for (const entry of readdirSync(src, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !entry.name.endsWith('.ts') || entry.name.endsWith('.test.ts')) continue;
  const file = nameOf(join(entry.parentPath ?? entry.path, entry.name));
  const text = readFileSync(join(src, file), 'utf8');
  for (const [, path] of text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+\.ts)'/g)) {
    const target = nameOf(join(src, dirname(file), path));
    const [floor, below] = [file.split('/')[0], target.split('/')[0]];
    if (!MAY_IMPORT[floor]?.includes(below)) faults.push(`${file} may not import ${target}`);
    const [game, other] = [room(file), room(target)];
    if (game && other && game !== other && other !== 'kit')
      faults.push(`${file} may not import another game: ${target}`);
  }
  if (file.startsWith('common/') && /\b(document|window|process)\.|from 'node:/.test(text))
    faults.push(`${file} belongs to both sides and may use neither the document nor Node`);
}

if (faults.length) {
  console.error(faults.join('\n'));
  process.exit(1);
}
