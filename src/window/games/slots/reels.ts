import { drawing, element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { type Picture, REELS, ROWS, type WinningLine } from './picture.ts';

export interface Reels {
  readonly element: HTMLElement;
  /** Turns the reels until they show the picture, and then marks the winning lines. */
  spin(picture: Picture, lines?: readonly WinningLine[]): void;
}

/** The reels turn for this part of the time. The rest is for marking the winning lines. */
const TURNING_PART = 0.7;
/** The first reel stops after this part of the turning. The last reel takes all of it. */
const FIRST_STOP = 0.5;
/** The number of symbols that pass by on the first reel. Each further reel has one more. */
const PASSING = 3;

/** `folder`: where the drawings of the symbols are. `shown`: the picture before the first spin. */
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
    const duration = pace() * TURNING_PART;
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
      // If several results are drawn together, only the last one is visible.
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
