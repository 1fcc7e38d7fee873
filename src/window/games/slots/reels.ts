import { drawing, element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { type Picture, REELS, ROWS, type WinningLine } from './picture.ts';

export interface Reels {
  readonly element: HTMLElement;
  /** Turns to a picture, one reel stopping after the other, and then shows the lines that have won. */
  spin(picture: Picture, lines?: readonly WinningLine[]): void;
}

/** When the first reel stops; the last one takes the whole time. */
const FIRST_STOP = 0.5;
/** So many symbols pass by on the first reel, and one more on each that follows. */
const PASSING = 3;

/** `folder` has the drawings of the symbols; `shown` stands there before the first spin. */
export function createReels(folder: string, shown: Picture): Reels {
  const draw = (symbol: string) => drawSymbol(folder, symbol);
  const strips = shown.map((symbols) => element('div', { class: 'slot-strip' }, ...symbols.map(draw)));
  const wins = drawing('svg', {
    class: 'slot-lines',
    viewBox: `0 0 ${REELS} ${ROWS}`,
    preserveAspectRatio: 'none',
    'aria-hidden': 'true',
  });
  const board = element(
    'div',
    { class: 'slot-reels' },
    ...strips.map((strip) => element('div', { class: 'slot-reel' }, strip)),
    wins,
  );
  const pace = createPace();
  let next: (() => void) | null = null;

  const turn = (picture: Picture, lines: readonly WinningLine[]) => {
    const duration = pace();
    for (const [reel, strip] of strips.entries()) {
      const tiles = picture[reel]!.map(draw);
      for (const line of lines) tiles[line[reel] ?? ROWS]?.classList.add('won');
      const passing = Array.from({ length: PASSING + reel }, (_, i) =>
        draw(picture[(reel + i) % REELS]![i % ROWS]!),
      );
      strip.replaceChildren(...tiles, ...passing, ...[...strip.children].slice(0, ROWS));
      const away = ROWS + passing.length;
      const stop = FIRST_STOP + ((1 - FIRST_STOP) * reel) / (REELS - 1);
      arrive(strip, { translate: [`0 calc(${-away} * var(--slot-tile))`, '0 0'] }, duration * stop);
    }
    wins.replaceChildren(...lines.map(drawLine));
    board.style.setProperty('--slot-turn', `${duration}ms`);
    board.classList.toggle('still', duration === 0);
  };

  return {
    element: board,
    spin(picture, lines = []) {
      // Of several results that are drawn together only the last is seen.
      if (!next) {
        queueMicrotask(() => {
          next?.();
          next = null;
        });
      }
      next = () => turn(picture, lines);
    },
  };
}

export function drawSymbol(folder: string, symbol: string): HTMLImageElement {
  return element('img', { src: `/images/slots/${folder}/${symbol}.svg`, alt: symbol });
}

function drawLine(rows: WinningLine): SVGElement {
  const points = rows.map((row, reel) => `${reel + 0.5},${row + 0.5}`).join(' ');
  return drawing('polyline', { points, 'vector-effect': 'non-scaling-stroke' });
}
