import { element, setText } from '../dom.ts';
import { plainNumber } from '../plain-number.ts';
import { followTyping, typedText, writeField } from '../typing.ts';

export interface BetLimit {
  /** Takes the field's number for a new run. */
  reset(): void;
  /** The same run goes on, with the bets that it had left. */
  resume(): void;
  /** Counts one bet; true when none is left. */
  consume(): boolean;
  /** The run is over: the field shows the player's own number again. */
  end(): void;
  /** The game places several bets at once, and each time counts as one. */
  countRounds(): void;
  increment(): void;
  isLimitReached(): boolean;
  getLimit(): number;
  /** The bets still allowed, not those made. */
  getCount(): number;
}

/** The whole number that a text begins with; none, or a negative one, is 0. */
function parseCount(text: string): number {
  return Math.max(0, Number.parseInt(plainNumber(text, { isWhole: true }) ?? text, 10) || 0);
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
  followTyping(input);
  const state = element('span', { class: 'bet-limit-state muted' });
  const title = element('h2', { class: 'bet-limit-title' }, 'Bet Count');
  const label = element('label', { class: 'label', for: 'betLimitInput' }, 'Number of bets');
  container.append(
    element(
      'section',
      { class: 'originals-card bet-limit-panel' },
      title,
      element('div', { class: 'bet-limit-row' }, label, input, state),
      element('div', { class: 'bet-limit-spacer' }),
    ),
  );

  let limit = 0;
  let remaining = 0;
  let left = 'bets left';
  let isCounting = false;
  const show = () => {
    writeField(input, String(isCounting ? limit && remaining : limit));
    setText(state, limit === 0 ? 'no limit' : isCounting ? left : 'a run');
  };
  /** During a run, a number that the player commits is what is left from then on. */
  const take = () => {
    limit = remaining = parseCount(typedText(input));
    show();
  };
  const consume = () => {
    remaining = Math.max(0, remaining - 1);
    show();
    return limit > 0 && remaining === 0;
  };
  input.addEventListener('change', take);
  show();

  return {
    reset() {
      isCounting = true;
      take();
    },
    resume() {
      isCounting = true;
      show();
    },
    consume,
    end() {
      isCounting = false;
      show();
    },
    countRounds() {
      title.textContent = 'Round Count';
      label.textContent = 'Number of rounds';
      input.title = 'Each round places every configured bet. Use 0 for unlimited rounds.';
      left = 'rounds left';
    },
    increment: () => void consume(),
    isLimitReached: () => limit > 0 && remaining <= 0,
    getLimit: () => limit,
    getCount: () => remaining,
  };
}
