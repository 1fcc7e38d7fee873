import { element } from '../../dom.ts';
import { isStill } from '../kit/motion.ts';
import { ballAt, lastPeg, type Place, pegsOf } from './fall.ts';
import type { Path } from './model.ts';

export interface Board {
  readonly element: HTMLCanvasElement;
  /** Draws the pegs. Balls that are still falling land at once. */
  setRows(rows: number): void;
  /** Lets a ball fall, and calls `land` when it lands. Balls land in the order of their results. */
  drop(path: Path, land: () => void): void;
}

interface Ball {
  readonly path: Path;
  readonly land: () => void;
  readonly since: number;
}

const ROW_MS = 45;
/** If more balls are falling, the first one lands early. */
const MAX_BALLS = 40;
/** In pixels. The outermost pegs stand on the edges of the bins, and need this room beside them. */
const MARGIN = 8;

export function createBoard(): Board {
  const canvas = element('canvas', { class: 'plinko-board', 'aria-hidden': 'true' });
  const pen = canvas.getContext('2d')!;
  const balls: Ball[] = [];
  let rows = 0;
  let isAnimating = false;

  function draw(now: number): void {
    const style = getComputedStyle(canvas);
    const [pegColor, ballColor] = [style.color, style.getPropertyValue('--ball')];
    const { clientWidth: width, clientHeight: height } = canvas;
    const bin = (width - 2 * MARGIN) / (rows + 1);
    const row = height / (rows + 1);
    const ballSize = Math.max(0, Math.min(9, row * 0.36, bin * 0.28));
    const pegSize = ballSize * 0.45;
    const dot = ({ x, y }: Place, size: number, color: string, { alpha = 1, lift = 0 } = {}) => {
      pen.globalAlpha = alpha;
      pen.fillStyle = color;
      pen.beginPath();
      pen.arc(MARGIN + x * bin, y * row - lift, size, 0, 2 * Math.PI);
      pen.fill();
    };

    pen.setTransform(canvas.width / width, 0, 0, canvas.height / height, 0, 0);
    pen.clearRect(0, 0, width, height);
    for (let i = 0; i < rows; i++) for (const peg of pegsOf(i, rows)) dot(peg, pegSize, pegColor);
    const falling = balls.map(({ path, since }) => ({ path, passed: rowsPassed(since, now) }));
    for (const { path, passed } of falling) {
      const peg = lastPeg(path, passed);
      if (peg) dot(peg, pegSize * 2.6, ballColor, { alpha: 0.5 * (1 - (passed % 1)) });
    }
    for (const { path, passed } of falling) {
      dot(ballAt(path, passed), ballSize, ballColor, { lift: ballSize + pegSize });
    }
  }

  function animate(now: number): void {
    while (balls[0] && rowsPassed(balls[0].since, now) >= rows + 1) landFirst();
    draw(now);
    isAnimating = balls.length > 0;
    if (isAnimating) requestAnimationFrame(animate);
  }

  function landFirst(): void {
    balls.shift()!.land();
  }

  new ResizeObserver(() => {
    canvas.width = canvas.clientWidth * devicePixelRatio;
    canvas.height = canvas.clientHeight * devicePixelRatio;
    draw(performance.now());
  }).observe(canvas);

  return {
    element: canvas,
    setRows(count) {
      while (balls.length > 0) landFirst();
      rows = count;
      draw(performance.now());
    },
    drop(path, land) {
      if (isStill()) return land();
      if (balls.length === MAX_BALLS) landFirst();
      balls.push({ path, land, since: performance.now() });
      if (!isAnimating) requestAnimationFrame(animate);
      isAnimating = true;
    },
  };
}

/** The time of a frame may be a little earlier than the drop. */
function rowsPassed(since: number, now: number): number {
  return Math.max(0, now - since) / ROW_MS;
}
