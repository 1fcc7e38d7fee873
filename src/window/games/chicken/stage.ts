import { element } from '../../dom.ts';
import type { DifficultyRounds } from '../kit/controls/difficulty-rounds.ts';
import { createRoundButtons } from '../kit/controls/round-buttons.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatGrouped } from '../kit/multipliers.ts';

export interface Crossing {
  readonly won: boolean;
  /** The lane where a car comes. 0: the casino doesn't say. */
  readonly deathPoint: number;
  /** The last lane before `deathPoint`. */
  readonly reached: number;
  /** The lane that the player wants to reach. */
  readonly target: number;
  readonly worth: number;
}

export interface ChickenStage {
  readonly elements: readonly Element[];
  /** Shows a result, or without one the player's choice. */
  draw(crossing?: Crossing): void;
}

/** A road with a lane for each round. The chicken crosses it from the left. */
export function createChickenStage(way: DifficultyRounds, summary: HTMLElement): ChickenStage {
  const info = element('div', { id: 'chickenInfo', class: 'muted' });
  const track = createRoundButtons(way, {
    id: 'chickenTrack',
    class: 'chicken-track',
    buttonClass: 'chicken-step',
    title: (round) => `Select round ${round}`,
    content: (worth, round) => [
      element('span', { class: 'chicken-step-index' }, `R${round}`),
      element('span', { class: 'chicken-step-mult number' }, formatGrouped(worth)),
    ],
    picked: () => draw(),
  });
  const picture = (name: string) =>
    element('img', { class: `chicken-${name}`, src: `/images/stage/${name}.svg`, alt: '' });
  const [car, bird] = [picture('car'), picture('bird')];
  const road = element('div', { class: 'chicken-road' }, track.element, car, bird);
  const pace = createPace();

  /** Returns the place of a lane's middle. Lane 0 is the pavement before the first lane. */
  const placeOf = (lane: number) => `${((lane + 0.5) * 100) / (way.pays().length + 2)}%`;

  function draw(crossing?: Crossing): void {
    const lanes = way.pays().length;
    summary.textContent = way.summary();
    info.textContent = crossing ? describe(crossing) : '';
    track.mark(crossing && { reached: crossing.reached, end: crossing.deathPoint });
    road.style.setProperty('--lanes', String(lanes));

    const { won = true, deathPoint = 0, reached = 0, target = 0 } = crossing ?? {};
    const lane = won ? Math.min(target, reached || target) : deathPoint;
    bird.style.left = placeOf(lane);
    bird.classList.toggle('hit', !won);
    car.style.left = placeOf(deathPoint);
    car.hidden = deathPoint < 1 || deathPoint > lanes;
    if (!crossing) return;

    const duration = pace();
    const hops = Array.from({ length: lane }, () => ['0 -14%', '0 0']).flat();
    const upright = { rotate: ['0deg', '0deg', won ? '0deg' : '100deg'], offset: [0, 0.85, 1] };
    arrive(bird, { left: [placeOf(0), placeOf(lane)] }, duration * 0.85);
    arrive(bird, { translate: ['0 0', ...hops] }, duration * 0.85);
    arrive(bird, upright, duration);
    arrive(car, { top: ['-30%', '-30%', '50%'], offset: [0, 0.5, 1] }, duration);
  }

  draw();
  return { elements: [road, info], draw };
}

function describe({ deathPoint, reached, worth }: Crossing): string {
  return `Death point: ${deathPoint} | Reached: ${reached} | Multiplier: ${worth.toFixed(2)}x`;
}
