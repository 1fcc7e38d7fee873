import type { Side } from '../../../common/outcome.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { type Condition, chanceOf, clampDiceTarget, type DiceChoices, multiplierOf } from './model.ts';

export interface DiceSlider {
  readonly element: HTMLElement;
  /** The player has moved the target. */
  readonly moved: Signal<void>;
  choices(): DiceChoices;
  set(change: Partial<DiceChoices>): void;
  showRoll(roll: number, outcome: Side): void;
  lock(isLocked: boolean): void;
}

/** The bar from 0 to 100, with its winning side, the target and the last roll. */
export function createDiceSlider(): DiceSlider {
  const input = element('input', {
    id: 'diceTargetSlider',
    class: 'dice-slider-input',
    type: 'range',
    min: 0.01,
    max: 99.99,
    step: 0.01,
    value: 50.5,
    'aria-label': 'Target',
  });
  const marker = element('div', { id: 'diceRollMarker', class: 'dice-roll-marker number' });
  const track = element(
    'div',
    { class: 'dice-slider-track' },
    element(
      'div',
      { class: 'dice-slider-bar' },
      element('div', { class: 'dice-slider-lose' }),
      element('div', { class: 'dice-slider-win', id: 'diceWin' }),
      element('div', { class: 'dice-slider-thumb', id: 'diceThumb' }),
      marker,
    ),
    input,
  );
  const scale = element(
    'div',
    { class: 'dice-slider-scale number', 'aria-hidden': 'true' },
    ...['0', '25', '50', '75', '100'].map((mark) => element('span', {}, mark)),
  );
  const slider = element('div', { class: 'dice-slider' }, track, scale);

  const multiplier = metric('Multiplier', 'diceMultiplier');
  const target = metric('Above', 'diceTargetValue');
  const chance = metric('Win Chance', 'diceChance');
  const metrics = element('div', { class: 'dice-metrics' }, multiplier.box, target.box, chance.box);

  const moved = new Emitter<void>();
  let condition: Condition = 'above';
  const choices = () => ({ target: clampDiceTarget(Number(input.value)), condition });

  function render(): void {
    const now = choices();
    const side = condition === 'above' ? 'Above' : 'Below';
    const number = now.target.toFixed(2);
    const pays = `${multiplierOf(now).toFixed(4)}x`;
    slider.dataset.condition = condition;
    slider.style.setProperty('--target', `${now.target}%`);
    multiplier.value.textContent = pays;
    target.caption.textContent = side;
    target.value.textContent = number;
    chance.value.textContent = `${chanceOf(now).toFixed(4)}%`;
    input.ariaValueText = `${side} ${number}, pays ${pays}`;
  }

  input.addEventListener('input', () => {
    render();
    moved.emit();
  });
  render();

  return {
    element: element('div', { class: 'dice-stage' }, slider, metrics),
    moved,
    choices,
    set(change) {
      condition = change.condition ?? condition;
      if (change.target !== undefined) input.value = clampDiceTarget(change.target).toFixed(2);
      render();
    },
    lock(isLocked) {
      input.disabled = isLocked;
    },
    showRoll(roll, outcome) {
      marker.textContent = roll.toFixed(2);
      marker.className = `dice-roll-marker number shown ${outcome}`;
      marker.style.setProperty('--roll', String(roll));
    },
  };
}

function metric(title: string, id: string) {
  const caption = element('span', { class: 'label' }, title);
  const value = element('span', { id, class: 'number' });
  return { caption, value, box: element('div', { class: 'dice-metric' }, caption, value) };
}
