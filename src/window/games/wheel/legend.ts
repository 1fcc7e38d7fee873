import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { formatMultiplier, isSame, palette, type WheelConfig } from './model.ts';

export interface WheelLegend {
  readonly element: HTMLElement;
  readonly picked: Signal<number>;
  show(config: WheelConfig): void;
  /** Marks the multiplier at which the run would stop. */
  mark(target: number): void;
}

/** What the wheel can pay. A click makes it the target of the stop rule. */
export function createWheelLegend(): WheelLegend {
  const grid = element('div', { id: 'wheelOdds', role: 'group', 'aria-label': 'Available multipliers' });
  const picked = new Emitter<number>();
  let target = Number.NaN;

  const mark = (next: number) => {
    target = next;
    for (const button of grid.querySelectorAll('button')) {
      button.setAttribute('aria-pressed', String(isSame(Number(button.dataset.multiplier), target)));
    }
  };

  return {
    element: grid,
    picked,
    mark,
    show({ multipliers }) {
      const buttons = multipliers.map(({ multiplier, color }) => {
        const text = formatMultiplier(multiplier);
        const button = element(
          'button',
          {
            type: 'button',
            class: 'wheel-odds number',
            'data-multiplier': multiplier,
            'data-color': color,
            'aria-label': `Stop at ${text}`,
          },
          text,
        );
        button.style.setProperty('--wheel-color', palette[color]);
        button.addEventListener('click', () => picked.emit(multiplier));
        return button;
      });
      grid.replaceChildren(...buttons);
      mark(target);
    },
  };
}
