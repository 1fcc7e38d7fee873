import type { Level } from '../../../common/choices.ts';
import { drawing } from '../../dom.ts';
import { arrive } from '../kit/motion.ts';
import { place, ringSector } from '../kit/ring.ts';
import { BOARDS, COLORS, RADIUS, ringPlace, SECTORS, type Spot } from './model.ts';

export interface DartsDrawing {
  readonly element: SVGSVGElement;
  /** Shows the board of a level without a dart. */
  show(level: Level): void;
  /** Lets the dart fly to a spot on the board. Null: there is none, and the dart is hidden. */
  hit(spot: Spot | null, duration: number): void;
}

const SECTOR = 360 / SECTORS;
/** The first sector points upwards. */
const TOP = -90;
/** The numbers of a real dartboard. They have no meaning in this game. */
const NUMBERS = [20, 1, 18, 4, 13, 6, 10, 15, 2, 17, 3, 19, 7, 16, 8, 11, 14, 9, 12, 5];

export function createDartsDrawing(): DartsDrawing {
  const board = drawing('g');
  const dart = drawing('g', {}, drawDart());
  const mark = drawing('circle', { class: 'dart-mark', r: 9 });
  const picture = drawing(
    'svg',
    { viewBox: '-140 -136 280 272', 'aria-hidden': 'true' },
    drawing('circle', { class: 'dart-surround', r: 134 }),
    ...NUMBERS.map((number, sector) => {
      const [x, y] = place(126, TOP + sector * SECTOR);
      return drawing('text', { class: 'dart-number', x, y }, String(number));
    }),
    board,
    mark,
    dart,
  );
  const hide = (isHidden: boolean) => {
    for (const shape of [dart, mark]) shape.toggleAttribute('hidden', isHidden);
  };

  return {
    element: picture,
    show(level) {
      board.replaceChildren(...drawBoard(level));
      hide(true);
    },
    hit(spot, duration) {
      hide(!spot);
      if (!spot) return;
      const [x, y] = place(spot.radius, TOP + spot.degrees);
      // The dart always leans towards the middle, so that it hides nothing beside the board.
      const lean = `scale(${Number(x) > 0 ? -1 : 1} ${Number(y) > 0 ? -1 : 1})`;
      for (const shape of [dart, mark]) shape.setAttribute('transform', `translate(${x} ${y}) ${lean}`);
      const flight = {
        transform: ['translate(70px, 120px) scale(2.6)', 'none', 'none'],
        offset: [0, 0.7, 1],
      };
      arrive(dart.firstElementChild!, { ...flight, opacity: [0, 1, 1] }, duration);
      arrive(mark, { r: ['0px', '0px', '9px'], opacity: [0, 0.9, 0.5], offset: [0, 0.7, 1] }, duration);
    },
  };
}

function drawBoard(level: Level): SVGElement[] {
  const { ring, bull } = BOARDS[level];
  const edge = RADIUS - ring;
  const sectors = Array.from({ length: SECTORS }, (_, sector) => {
    const from = TOP + (sector - 0.5) * SECTOR;
    const shade = sector % 2 ? 'odd' : 'even';
    return [
      drawing('path', { class: `dart-field ${shade}`, d: ringSector(bull, edge, from, SECTOR) }),
      drawing('path', {
        class: 'dart-ring',
        d: ringSector(edge, RADIUS, from, SECTOR),
        fill: COLORS[ringPlace(sector)],
      }),
    ];
  });
  return [...sectors.flat(), drawing('circle', { class: 'dart-bull', r: bull, fill: COLORS.at(-1) })];
}

/** The point of the dart is at 0, 0. */
function drawDart(): SVGGElement {
  return drawing(
    'g',
    {},
    drawing('path', { class: 'dart-shadow', d: 'M0 0L30 40' }),
    drawing('path', { class: 'dart-point', d: 'M0 0L9 15' }),
    drawing('path', { class: 'dart-barrel', d: 'M9 15L20 33' }),
    drawing('path', { class: 'dart-shaft', d: 'M20 33L27 45' }),
    drawing('path', { class: 'dart-flight', d: 'M24 40L40 43L45 60L34 57Z' }),
    drawing('path', { class: 'dart-flight low', d: 'M24 40L20 56L33 69L34 57Z' }),
  );
}
