/** Makes the casino treat some requests wrongly. */
export interface Misbehaviour {
  /**
   * The requests that are affected: a game's id, the name of a GraphQL operation or a path. Without it: all
   * bets. The pages of the site can only be `cut`.
   */
  readonly on?: string;
  /** The number of requests that are affected. Without it: one. */
  readonly times?: number;
  readonly delayMs?: number;
  /** Blocks the whole process for this long, also an application that runs in it. */
  readonly standstillMs?: number;
  /** The answer is sent after this has resolved. */
  readonly wait?: () => Promise<void>;
  /**
   * Replaces the normal answer. A number: a page with this status. `page`: a page with status 200. `failure`:
   * an error with status 200. `empty`: nothing but status 200. An object: a refusal by the casino. The others:
   * see `Silence`.
   */
  readonly answer?:
    | number
    | 'page'
    | 'failure'
    | 'empty'
    | 'nothing'
    | 'cut'
    | 'disconnected'
    | { readonly errorType: string; readonly message: string; readonly status?: number };
  /** With `answer`: the bet is placed nevertheless. A refusal is then added to the normal answer. */
  readonly booked?: boolean;
  /**
   * When the feed shows the bet. A number: this many milliseconds after the answer. A promise: after it has
   * resolved. Normally `after`.
   */
  readonly houseBet?: 'before' | 'after' | 'never' | number | Promise<unknown>;
  /** The `set-cookie` header of the answer. */
  readonly cookie?: string;
  /** The name of the game in the answer, instead of the right one. */
  readonly label?: string;
  /** Replaces the random result. */
  readonly drawn?: unknown;
  /** Crash and slide: the feed of the rounds never shows the bet, so the client must ask for it. */
  readonly silent?: boolean;
  /** Crash and slide: the bet is put into the next round. */
  readonly nextRound?: boolean;
  /** Crash and slide: the bet ends with this result, and the stake is returned. */
  readonly ending?: string;
  /** Slide: the casino takes only this many bets of a batch. */
  readonly accepted?: number;
}

export interface Moods {
  /** Returns a function that removes the misbehaviour. Later ones overrule earlier ones. */
  add(misbehaviour: Misbehaviour): () => void;
  clear(): void;
  /** Returns all misbehaviour for this request, and counts it as used once. */
  take(names: readonly string[], isBet: boolean): Misbehaviour;
}

export function createMoods(): Moods {
  let rules: { readonly rule: Misbehaviour; left: number }[] = [];
  return {
    add(rule) {
      const entry = { rule, left: rule.times ?? 1 };
      rules.push(entry);
      return () => {
        rules = rules.filter((one) => one !== entry);
      };
    },
    clear() {
      rules = [];
    },
    take(names, isBet) {
      const met = rules.filter(({ rule }) => (rule.on === undefined ? isBet : names.includes(rule.on)));
      for (const entry of met) entry.left -= 1;
      rules = rules.filter((entry) => entry.left > 0);
      return Object.assign({}, ...met.map(({ rule }) => rule)) as Misbehaviour;
    },
  };
}

/** Holds answers back until there are `count` of them, then releases the last one first. */
export function reverseOrder(count: number): () => Promise<void> {
  const held: (() => void)[] = [];
  return async () => {
    await new Promise<void>((resolve) => {
      held.push(resolve);
      if (held.length === count) releaseLastFirst(held);
    });
  };
}

async function releaseLastFirst(held: (() => void)[]): Promise<void> {
  for (const release of held.reverse()) {
    release();
    // Without a pause, the answers could arrive in another order.
    await new Promise((resolve) => setTimeout(resolve, 15));
  }
}
