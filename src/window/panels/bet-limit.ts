import { element } from '../dom.ts';

export interface BetLimit {
  /** Takes the field's number for a new run. */
  reset(): void;
  /** Counts one bet; true when none is left. */
  consume(): boolean;
  increment(): void;
  isLimitReached(): boolean;
  getLimit(): number;
  /** The bets still allowed, not those made. */
  getCount(): number;
}

/** The whole number that a text begins with; none, or a negative one, is 0. */
function parseCount(text: string): number {
  return Math.max(0, Number.parseInt(text, 10) || 0);
}

/** The card "Bet Count": how many bets a run may place. 0 is no limit, and says so. */
export function createBetLimit({ container = document.body }: { container?: HTMLElement } = {}): BetLimit {
  const input = element('input', {
    id: 'betLimitInput',
    class: 'input number',
    type: 'text',
    inputmode: 'numeric',
    value: '0',
  });
  const state = element('span', { class: 'bet-limit-state muted' });
  container.append(
    element(
      'section',
      { class: 'originals-card bet-limit-panel' },
      element('h2', { class: 'bet-limit-title' }, 'Bet Count'),
      element(
        'div',
        { class: 'bet-limit-row' },
        element('label', { class: 'label', for: 'betLimitInput' }, 'Bets to place'),
        input,
        state,
      ),
      element('div', { class: 'bet-limit-spacer' }),
    ),
  );

  let limit = 0;
  let remaining = 0;
  const show = () => {
    input.value = String(limit && remaining);
    state.textContent = limit && remaining ? 'bets left' : 'no limit';
  };
  const take = () => {
    limit = remaining = parseCount(input.value);
    show();
  };
  const consume = () => {
    remaining = Math.max(0, remaining - 1);
    show();
    return limit > 0 && remaining === 0;
  };
  input.addEventListener('input', take);
  input.addEventListener('change', take);
  take();

  return {
    reset: take,
    consume,
    increment: () => void consume(),
    isLimitReached: () => limit > 0 && remaining <= 0,
    getLimit: () => limit,
    getCount: () => remaining,
  };
}
