// Writes GAMES.md, the page about the games for scripts, of what their catalog says.
import { writeFileSync } from 'node:fs';
import { writeManual } from '../src/common/scripts/manual.ts';

writeFileSync(new URL('../GAMES.md', import.meta.url), writeManual());
