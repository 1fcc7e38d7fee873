import { drawing, element } from '../../../dom.ts';
import { comesFast } from '../motion.ts';
import { isRed, type PlayingCard, SUIT_NAMES, type Suit } from './card.ts';
import { drawCourt } from './court.ts';

/** The outlines of the suits, 20 high around 0, 0. */
const SIGNS: Readonly<Record<Suit, string>> = {
  S: 'M0-10C3-6 10-2 10 3.2A4.8 4.8 0 0 1 1.5 6.4Q1.8 9.4 4.6 10H-4.6Q-1.8 9.4-1.5 6.4A4.8 4.8 0 0 1-10 3.2C-10-2-3-6 0-10Z',
  H: 'M0 10C-3 5.6-10 2-10-4A5.2 5.2 0 0 1 0-5.6 5.2 5.2 0 0 1 10-4C10 2 3 5.6 0 10Z',
  D: 'M0-10.5Q3-4.5 7.8 0 3 4.5 0 10.5-3 4.5-7.8 0-3-4.5 0-10.5Z',
  C: 'M0-10A4.7 4.7 0 0 1 3.6-2.3 4.7 4.7 0 1 1 1.4 4.9Q1.7 9.3 4.6 10H-4.6Q-1.7 9.3-1.4 4.9A4.7 4.7 0 1 1-3.6-2.3 4.7 4.7 0 0 1 0-10Z',
};

const [LEFT, MIDDLE, RIGHT] = [38, 51, 64];
const sides = (...heights: readonly number[]) =>
  heights.flatMap((y) => [[LEFT, y] as const, [RIGHT, y] as const]);
const middle = (...heights: readonly number[]) => heights.map((y) => [MIDDLE, y] as const);
/** Where the signs of a suit stand on a card of 100 by 140. In the lower half they are upside down. */
const PIPS: Readonly<Record<string, readonly (readonly [x: number, y: number])[]>> = {
  A: middle(70),
  2: middle(30, 110),
  3: middle(30, 70, 110),
  4: sides(30, 110),
  5: [...sides(30, 110), ...middle(70)],
  6: sides(30, 70, 110),
  7: [...sides(30, 70, 110), ...middle(50)],
  8: [...sides(30, 70, 110), ...middle(50, 90)],
  9: [...sides(30, 57, 83, 110), ...middle(70)],
  10: [...sides(30, 57, 83, 110), ...middle(43, 97)],
};

/** Makes "10" as narrow as a single letter. */
const NARROW = { textLength: 22, lengthAdjust: 'spacingAndGlyphs' };

let dealtAt = Number.NEGATIVE_INFINITY;
let isFast = false;

/** Whether the last cards were dealt just before. All cards of one frame get the same answer. */
function areDealtFast(): boolean {
  const now = Number(document.timeline.currentTime);
  if (now !== dealtAt) isFast = comesFast(now - dealtAt);
  dealtAt = now;
  return isFast;
}

export interface CardLook {
  /** The card turns over as it appears. In a fast run, it lies face up at once. */
  readonly isTurning?: boolean;
}

/**
 * Draws one of the 52 cards, a face-down card for null, or a text that the casino has sent instead of a card.
 * `--card-width` sets its width, and the class `face-down` turns a card that lies on the table.
 */
export function drawCard(card: PlayingCard | string | null, { isTurning }: CardLook = {}): HTMLElement {
  const isKnown = card !== null && typeof card !== 'string';
  const look = [
    'playing-card',
    isKnown && isRed(card) && 'red',
    card === null && 'face-down',
    isTurning && !areDealtFast() && 'turning',
  ];
  return element(
    'span',
    {
      class: look.filter(Boolean).join(' '),
      role: 'img',
      'aria-label': isKnown ? `${card.rank} ${SUIT_NAMES[card.suit]}` : (card ?? 'Face-down card'),
      'data-rank': isKnown && card.rank,
      'data-suit': isKnown && card.suit,
    },
    isKnown ? drawFace(card) : element('span', { class: 'card-face card-words' }, card ?? ''),
    element('span', { class: 'card-back' }),
  );
}

function drawFace(card: PlayingCard): SVGSVGElement {
  const { rank, suit } = card;
  const sign = (x: number, y: number, size: number, isUpsideDown = false) =>
    drawing('path', {
      d: SIGNS[suit],
      transform: `translate(${x} ${y}) scale(${size})${isUpsideDown ? ' rotate(180)' : ''}`,
    });
  const corner = (isUpsideDown: boolean) =>
    drawing(
      'g',
      isUpsideDown ? { transform: 'rotate(180 50 70)' } : {},
      drawing('text', { x: 15, y: 28, ...(rank === '10' && NARROW) }, rank),
      sign(15, 41, 0.75),
    );
  const pips = PIPS[rank];
  return drawing(
    'svg',
    { class: 'card-face', viewBox: '0 0 100 140', 'aria-hidden': 'true' },
    corner(false),
    corner(true),
    ...(pips
      ? pips.map(([x, y]) => sign(x, y, sizeOfPips(pips.length), y > 70))
      : [drawCourt(rank), sign(33.5, 25, 0.5), sign(66.5, 115, 0.5, true)]),
  );
}

function sizeOfPips(count: number): number {
  if (count === 1) return 2.2;
  return count > 8 ? 0.7 : 0.85;
}
