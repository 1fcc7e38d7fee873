import { drawing, element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { place, ringSector, turnForward } from '../kit/ring.ts';
import { getColor, wheelOrder } from './roulette-model.ts';

export interface RouletteWheel {
  readonly element: HTMLElement;
  /** Rolls the ball into the pocket of a number, and shows in the centre what the bet has paid. */
  land(
    number: number,
    worth: { readonly multiplier: string; readonly payout: string; readonly isWin: boolean },
  ): void;
}

const POCKET = 360 / wheelOrder.length;
/** How far the wheel turns for each result, in degrees. The ball runs in the other direction. */
const WHEEL_TURN = -75;
/** The ball runs along the rim and falls into its pocket at the end. */
const FALL = { transform: ['translateY(-27px)', 'translateY(-27px)', 'none'], offset: [0, 0.6, 1] };

export function createRouletteWheel(): RouletteWheel {
  const wheel = sheet('roulette-rotor', ...wheelOrder.map(drawPocket), ...drawTurret());
  const ball = drawing('circle', { class: 'roulette-ball', cy: -101, r: 6 });
  const track = sheet('roulette-track', ball);
  const number = element('span', { class: 'roulette-number' });
  const multiplier = element('span', { class: 'roulette-center-multiplier number' });
  const payout = element('span', { id: 'roulettePayout', class: 'muted' });
  const center = element(
    'div',
    { class: 'roulette-center-result', hidden: true },
    number,
    multiplier,
    payout,
  );
  const board = element(
    'div',
    { id: 'rouletteWheel', role: 'img', 'aria-label': 'Wheel, waiting for a result' },
    sheet('roulette-rim', drawing('circle', { r: 156 }), drawing('circle', { class: 'inner', r: 146 })),
    wheel,
    track,
    center,
  );
  const pace = createPace();
  let wheelAngle = 0;
  let ballAngle = 0;

  const turn = (part: SVGElement, angle: number, duration: number) => {
    part.style.transitionDuration = `${duration}ms`;
    part.style.rotate = `${angle}deg`;
  };

  return {
    element: board,
    land(result, worth) {
      const color = getColor(result)!;
      const duration = pace();
      wheelAngle += WHEEL_TURN;
      ballAngle = turnForward(ballAngle, wheelAngle + wheelOrder.indexOf(result) * POCKET);
      turn(wheel, wheelAngle, duration);
      turn(track, ballAngle, duration);
      arrive(ball, FALL, duration);
      number.textContent = String(result);
      multiplier.textContent = worth.multiplier;
      payout.textContent = worth.payout;
      center.hidden = false;
      center.classList.toggle('won', worth.isWin);
      Object.assign(board.dataset, { result: String(result), multiplier: worth.multiplier, color });
      board.setAttribute('aria-label', `Last result: ${result}, ${color}, ${worth.multiplier}`);
    },
  };
}

/** Each part that turns is an image of its own, so that the browser need not draw it again. */
function sheet(look: string, ...shapes: readonly SVGElement[]): SVGSVGElement {
  return drawing('svg', { class: look, viewBox: '-160 -160 320 320', 'aria-hidden': 'true' }, ...shapes);
}

/** Zero is at the top, and the others follow clockwise. */
function drawPocket(number: number, i: number): SVGGElement {
  const angle = -90 + i * POCKET;
  const [x, y] = place(127, angle);
  return drawing(
    'g',
    { class: 'roulette-pocket', 'data-number': number, 'data-color': getColor(number)! },
    drawing('path', { d: ringSector(90, 142, angle - POCKET / 2, POCKET) }),
    drawing('text', { transform: `translate(${x} ${y}) rotate(${angle + 90})`, y: 4.5 }, String(number)),
  );
}

function drawTurret(): readonly SVGElement[] {
  const spokes = [30, 120, 210, 300].flatMap((angle) => {
    const [x, y] = place(50, angle);
    return [
      drawing('path', { class: 'roulette-spoke', d: `M0 0L${x} ${y}` }),
      drawing('circle', { cx: x, cy: y, r: 5 }),
    ];
  });
  return [
    drawing('circle', { class: 'roulette-frets', r: 111 }),
    drawing('circle', { class: 'roulette-cone', r: 90 }),
    drawing(
      'g',
      { class: 'roulette-turret' },
      ...spokes,
      drawing('circle', { r: 14 }),
      drawing('circle', { class: 'knob', r: 6 }),
    ),
  ];
}
