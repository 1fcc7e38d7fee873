import { drawing, element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { type CaseColor, type CasesOdd, palette } from './model.ts';

type Look = Pick<CasesOdd, 'color' | 'tier'>;

export interface CaseBelt {
  readonly element: HTMLElement;
  /** Closes the case in the middle. */
  close(): void;
  /** Brings the next case into the middle and opens it. Returns the time that this takes. */
  open(look: Look): number;
}

/** The belt moves on by this number of cases. */
const STEP = 4;
const SEEN = 7;
/** The index of the case in the middle. The first `STEP` cases have already left the view. */
const MIDDLE = STEP + (SEEN - 1) / 2;
const COLORS = Object.keys(palette) as readonly CaseColor[];
const LID_OPENS = { transform: ['none', 'none', 'translateY(-18px) scaleY(0.5)'] };
/** The case arrives first, and then its lid opens. */
const OFFSETS = [0, 0.72, 1];

export function createCaseBelt(): CaseBelt {
  const cases = Array.from({ length: STEP + SEEN }, drawCase);
  const row = element('div', { class: 'cases-case-row' }, ...cases);
  const opened = cases[MIDDLE]!;
  opened.classList.add('cases-winning-case');
  const pace = createPace();
  let brought = 0;
  // The other cases are only decoration. They take the colours in turn.
  const bring = (): Look => ({ color: COLORS[brought++ % COLORS.length]!, tier: 1 });
  let looks = Array.from({ length: cases.length }, bring);

  const paint = () => {
    for (const [i, one] of cases.entries()) {
      const { color, tier } = looks[i]!;
      one.style.setProperty('--case-color', palette[color]);
      one.dataset.studs = String(tier);
    }
  };
  paint();

  return {
    element: element('div', { class: 'cases-belt' }, row),
    close() {
      opened.classList.remove('revealed');
    },
    open(look) {
      const duration = pace();
      cases[MIDDLE - STEP]!.classList.toggle('revealed', opened.classList.contains('revealed'));
      looks = [...looks.slice(STEP), look, ...Array.from({ length: STEP - 1 }, bring)];
      paint();
      opened.classList.add('revealed');
      arrive(row, { translate: ['calc(4 * var(--case))', '0', '0'], offset: OFFSETS }, duration);
      const lid = opened.querySelector('.cases-lid')!;
      arrive(lid, { ...LID_OPENS, offset: OFFSETS }, duration);
      arrive(opened.querySelector('.cases-light')!, { opacity: [0, 0, 0.42], offset: OFFSETS }, duration);
      return duration;
    },
  };
}

/** Draws a case. One to three studs distinguish the cases of one colour. */
function drawCase(): HTMLElement {
  const picture = drawing(
    'svg',
    { viewBox: '0 0 100 100', preserveAspectRatio: 'xMidYMax', 'aria-hidden': 'true' },
    drawing('path', { class: 'cases-inside', d: 'M12 44H88V66H12Z' }),
    drawing(
      'g',
      { class: 'cases-lid' },
      drawing('path', { class: 'cases-case-handle', d: 'M37 31V25Q37 19 43 19H57Q63 19 63 25V31' }),
      drawing('path', { class: 'cases-shell', d: 'M8 57V39Q8 30 17 30H83Q92 30 92 39V57Z' }),
      drawing('path', { class: 'cases-shine', d: 'M13 41Q13 35 19 35H81Q87 35 87 41Z' }),
    ),
    drawing('path', { class: 'cases-light', d: 'M12 60L-6 0H106L88 60Z' }),
    drawing('path', { class: 'cases-shell low', d: 'M8 58H92V84Q92 92 84 92H16Q8 92 8 84Z' }),
    drawing('path', { class: 'cases-ribs', d: 'M24 58V92M76 58V92' }),
    drawing('rect', { class: 'cases-lock', x: 42, y: 52, width: 16, height: 14, rx: 3 }),
    ...[50, 39, 61].map((cx, i) => drawing('circle', { class: `cases-stud s${i + 1}`, cx, cy: 78, r: 3.6 })),
  );
  return element('div', { class: 'cases-case' }, picture);
}
