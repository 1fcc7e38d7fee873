import { plural } from '../../common/plural.ts';
import { element, setText } from '../dom.ts';
import { plainNumber } from '../plain-number.ts';
import { followTyping, typedText, writeField } from '../typing.ts';

/** What the player has allowed, and what is left of it. A limit of 0 is none. */
export interface BetCount {
  readonly limit: number;
  readonly remaining: number;
}

/** Keeps a bet count beyond its run, and beyond its window. */
export interface BetCountStore {
  /** Null: nothing was allowed yet. */
  read(): BetCount | null;
  write(count: BetCount): void;
}

export interface BetLimit {
  /** Takes the field's number for a new run. */
  reset(): void;
  /** The same run goes on, with the bets that it had left. */
  resume(): void;
  /** Counts one bet; true when none is left. */
  consume(): boolean;
  /** The run is over: the field shows the player's own number again. */
  end(): void;
  /** From now on the count lives in a store, and each run goes on with what is left. */
  keepIn(store: BetCountStore): void;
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
  input.ariaDescribedByElements = [state];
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
  let counted = 'bet';
  let isCounting = false;
  let store: BetCountStore | null = null;
  const show = () => {
    if (limit === 0) {
      writeField(input, '0');
      return setText(state, 'no limit');
    }
    const isRest = isCounting || store !== null;
    // A 0 would say that there is no limit, and could not be typed there to say so.
    writeField(input, String(isRest ? remaining || '' : limit));
    setText(state, !isRest ? 'a run' : remaining > 0 ? `${plural(remaining, counted)} left` : 'used up');
  };
  const change = (count: BetCount) => {
    ({ limit, remaining } = count);
    store?.write(count);
    show();
  };
  /** During a run, a number that the player commits is what is left from then on. */
  const take = () => {
    const count = parseCount(typedText(input));
    change({ limit: count, remaining: count });
  };
  const consume = () => {
    // Another window may have spent some of it.
    const now = store?.read() ?? { limit, remaining };
    change({ ...now, remaining: Math.max(0, now.remaining - 1) });
    return limit > 0 && remaining === 0;
  };
  input.addEventListener('change', take);
  show();

  return {
    reset() {
      isCounting = true;
      if (store) change(store.read() ?? { limit, remaining });
      else take();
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
    keepIn(kept) {
      store = kept;
      change(kept.read() ?? { limit, remaining });
    },
    countRounds() {
      title.textContent = 'Round Count';
      label.textContent = 'Number of rounds';
      input.title = 'Each round places every configured bet. Use 0 for unlimited rounds.';
      counted = 'round';
    },
    increment: () => void consume(),
    isLimitReached: () => limit > 0 && remaining <= 0,
    getLimit: () => limit,
    getCount: () => remaining,
  };
}
