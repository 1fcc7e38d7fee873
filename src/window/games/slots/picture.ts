/** The symbols on the reels, from the left reel to the right. Each reel is a list from top to bottom. */
export type Picture = readonly (readonly string[])[];

/** The row of a winning line on each reel. It ends at the last reel that has won. */
export type WinningLine = readonly number[];

export interface Win {
  /** Counted from 0. */
  readonly line: number;
  readonly symbol: string;
  /** The number of reels with the winning symbol, from the left. */
  readonly hits: number;
}

export interface Symbols {
  readonly regular: readonly string[];
  readonly wild: string;
  readonly scatter: string;
}

export const REELS = 5;
export const ROWS = 3;

/** The row of each line on the five reels. Three symbols are enough to tell the lines apart. */
const LINES = (
  '11111 00000 22222 01210 21012 10001 12221 00122 22100 12101 ' +
  '10121 01110 21112 01010 21212 11011 11211 00200 22022 02220'
)
  .split(' ')
  .map((rows) => Array.from(rows, Number));

export const rowsOf = ({ line, hits }: Win): WinningLine => LINES[line % LINES.length]!.slice(0, hits);

/**
 * The casino tells what has won, but not what the reels show. So this picture has the winning lines, the
 * scatters, and otherwise symbols that win nothing. `chance`: returns a random number below 1.
 */
export function layOut(
  wins: readonly Win[],
  scatters: number,
  { regular, wild, scatter }: Symbols,
  chance: () => number = Math.random,
): Picture {
  const reels: (string | undefined)[][] = Array.from({ length: REELS }, () => Array(ROWS).fill(undefined));
  for (const win of wins) {
    for (const [reel, row] of rowsOf(win).entries()) {
      const other = reels[reel]![row];
      reels[reel]![row] = other === undefined || other === win.symbol ? win.symbol : wild;
    }
  }

  const pick = <T>(items: readonly T[]) => items[Math.floor(chance() * items.length)]!;
  const free = () => [...reels.keys()].filter((reel) => reels[reel]!.includes(undefined));
  const waiting = free();
  for (let left = scatters; left > 0 && waiting.length > 0; left--) {
    const [reel] = waiting.splice(Math.floor(chance() * waiting.length), 1);
    const rows = [...reels[reel!]!.keys()].filter((row) => reels[reel!]![row] === undefined);
    reels[reel!]![pick(rows)] = scatter;
  }

  // The second reel gets other filling symbols than the first, so that they never form a line.
  const idle = regular.filter((symbol) => wins.every((win) => win.symbol !== symbol));
  return reels.map((column, reel) => {
    const filling = idle.filter((_, i) => i % 2 === reel % 2);
    return column.map((symbol) => symbol ?? pick(filling.length > 0 ? filling : regular));
  });
}

/** Finds a drawing for the casino's name of a symbol. Unknown names get the drawings in turn. */
export function createNaming(drawings: readonly string[]): (name: unknown) => string {
  const known = new Map(drawings.map((drawing) => [drawing, drawing]));
  let next = 0;
  return (name) => {
    const word = String(name).toLowerCase();
    if (!known.has(word)) known.set(word, drawings[next++ % drawings.length]!);
    return known.get(word)!;
  };
}
