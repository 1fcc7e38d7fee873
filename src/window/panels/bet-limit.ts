import { plural } from '../../common/plural.ts';
import { element, setText } from '../dom.ts';
import { plainNumber } from '../plain-number.ts';
import { followTyping, isFieldRefused, refuse, typedText, writeField } from '../typing.ts';

/** The number of allowed bets, and how many are left. A `limit` of 0 means that there is no limit. */
export interface BetCount {
  readonly limit: number;
  readonly remaining: number;
}

/** Keeps a bet count after its run has ended or its window has closed. */
export interface BetCountStore {
  /** Null: the player has not set a count yet. */
  read(): BetCount | null;
  write(count: BetCount): void;
}

export interface BetLimit {
  /** Returns why no run may begin: the typed count is refused, and there is no older one. Empty: it may. */
  whyNot(): string;
  /** Called when a new run begins. Reads the number in the field. */
  reset(): void;
  /** Called when a run is resumed. The old count goes on. */
  resume(): void;
  /** Counts one bet. Returns true if it was the last one. */
  consume(): boolean;
  /** Called when a run has ended. The field shows the player's own number again. */
  end(): void;
  /** From now on, the store keeps the count, and each run continues it. */
  keepIn(store: BetCountStore): void;
  /** Counts rounds instead of bets, for games that place several bets at once. */
  countRounds(): void;
  increment(): void;
  isLimitReached(): boolean;
  getLimit(): number;
  /** Returns the number of bets that are left. */
  getCount(): number;
}

/** Returns the whole number at the start of a text. An empty text is 0. Null: the text is no count. */
function parseCount(text: string): number | null {
  const plain = plainNumber(text, { isWhole: true }) ?? text;
  const count = Number.parseInt(plain, 10);
  if (count > 0) return count;
  // There is no limit only if the player wants none: "0.5" must not become 0.
  return Number(plain) === 0 ? 0 : null;
}

/** Creates the card "Bet Count", which limits the bets of a run. */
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
      if (!isFieldRefused(input)) writeField(input, '0');
      return setText(state, 'no limit');
    }
    const isRest = isCounting || store !== null;
    // If no bet is left, the field is empty. A 0 would mean "no limit", and could not be typed again.
    writeField(input, String(isRest ? remaining || '' : limit));
    setText(state, !isRest ? 'per run' : remaining > 0 ? `${plural(remaining, counted)} left` : 'used up');
  };
  const change = (count: BetCount) => {
    ({ limit, remaining } = count);
    store?.write(count);
    show();
  };
  const advice = () => `Enter a whole number of ${counted}s, or 0 for no limit.`;
  /** During a run, a new number in the field sets how many bets are left. */
  const take = () => {
    const count = parseCount(typedText(input));
    if (count !== null) {
      refuse(input, '');
      return change({ limit: count, remaining: count });
    }
    // The last count still protects the player. Without one, no run can start before the field is corrected.
    refuse(input, limit > 0 ? `${advice()} The last count still holds.` : advice());
    show();
  };
  const consume = () => {
    // Another window may have used some of the bets.
    const now = store?.read() ?? { limit, remaining };
    change({ ...now, remaining: Math.max(0, now.remaining - 1) });
    return limit > 0 && remaining === 0;
  };
  input.addEventListener('change', take);
  show();

  return {
    whyNot: () => (limit === 0 && isFieldRefused(input) ? advice() : ''),
    reset() {
      isCounting = true;
      if (store) change(store.read() ?? { limit, remaining });
      else if (isFieldRefused(input)) change({ limit, remaining: limit });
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
