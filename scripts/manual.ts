// Writes GAMES.md, which describes the games for authors of scripts, from the catalog of the games.
import { writeFileSync } from 'node:fs';
import { writeManual } from '../src/common/scripts/manual.ts';

writeFileSync(new URL('../GAMES.md', import.meta.url), writeManual());
