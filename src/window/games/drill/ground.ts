import { Emitter, type Signal } from '../../../common/signal.ts';
import { drawing, element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { DRILLS, type DrillSpec, placeOf } from './model.ts';

export interface Ground {
  readonly element: HTMLElement;
  readonly picked: Signal<number>;
  /** Marks the player's drill, and draws the gems at the depth of the target. */
  show(pick: number, target: number): void;
  drill(depths: ReadonlyMap<number, number>, target: number): void;
}

/** The drill turns while it moves from the surface to its depth. */
const DRILLING = { height: ['0px'], backgroundPositionY: ['-132px'], offset: [0] };

/** Shows three drills above the ground. A click on a drill chooses it. */
export function createGround(): Ground {
  const picked = new Emitter<number>();
  const pace = createPace();
  const shafts = DRILLS.map(createShaft);
  return {
    element: createButtonBoard({
      id: 'drillPicks',
      class: 'drill-picks',
      label: 'Drills',
      columns: DRILLS.length,
      cells: shafts.map(({ button }) => button),
      press: (i) => picked.emit(DRILLS[i]!.number),
    }),
    picked,
    show(pick, target) {
      for (const [i, { button }] of shafts.entries()) {
        const isPicked = DRILLS[i]!.number === pick;
        button.classList.toggle('active', isPicked);
        button.setAttribute('aria-pressed', String(isPicked));
        button.style.setProperty('--gem', String(placeOf(target)));
      }
    },
    drill(depths, target) {
      const duration = pace();
      for (const [i, { button, bit, depth }] of shafts.entries()) {
        const reached = depths.get(DRILLS[i]!.number);
        button.style.setProperty('--depth', String(reached === undefined ? 0 : placeOf(reached)));
        button.classList.toggle('reached', reached !== undefined && reached >= target);
        depth.textContent = reached === undefined ? '-' : formatTimes(reached);
        arrive(bit, DRILLING, duration);
      }
    },
  };
}

function createShaft({ number, name, position, shape, rgb, path }: DrillSpec) {
  const gem = (look: string) =>
    drawing(
      'svg',
      { class: look, viewBox: '0 0 24 24', 'aria-hidden': 'true' },
      drawing('path', { d: path }),
    );
  const bit = element('span', { class: 'drill-bit' });
  const depth = element('span', { class: 'drill-depth number' });
  const button = element(
    'button',
    {
      type: 'button',
      class: 'drill-pick',
      'data-pick': number,
      'aria-label': `Drill ${number}: ${name}, ${position}, ${shape}`,
    },
    element('span', { class: 'drill-motor' }, gem('drill-icon')),
    element('span', { class: 'drill-shaft' }, gem('drill-gem'), bit),
    depth,
  );
  button.style.setProperty('--drill-rgb', rgb);
  return { button, bit, depth };
}
