/** How the casino treats requests otherwise than it should. */
export interface Misbehaviour {
  /** A game's name, a GraphQL operation's name or a path; without it every bet. A page can only be `cut`. */
  readonly on?: string;
  /** How many requests it meets; one unless given. */
  readonly times?: number;
  readonly delayMs?: number;
  /** So long the casino's whole process stands still, and with it the application that runs in the same one. */
  readonly standstillMs?: number;
  /** The answer waits for this. */
  readonly wait?: () => Promise<void>;
  /**
   * A status with a page, a page alone, an error of the casino's own with a good status, silence, a lost line, its whole
   * connection lost, or a refusal in the casino's form.
   */
  readonly answer?:
    | number
    | 'page'
    | 'failure'
    | 'nothing'
    | 'cut'
    | 'disconnected'
    | { readonly errorType: string; readonly message: string; readonly status?: number };
  /** With `answer`: the bet is placed all the same, and only its player is left in the dark. A refusal comes beside it. */
  readonly booked?: boolean;
  /** When the feed shows the bet: before the reply, after it (the rule), so many milliseconds later, or never. */
  readonly houseBet?: 'before' | 'after' | 'never' | number;
  /** The answer sets this cookie, in the words of its header. */
  readonly cookie?: string;
  /** What the answer calls the game of the bet. */
  readonly label?: string;
  /** What takes the place of chance. */
  readonly drawn?: unknown;
  /** Crash and slide: the feed of the rounds never tells of the bet, and its player has to ask. */
  readonly silent?: boolean;
  /** Crash and slide: the bet is taken, but into the next round. */
  readonly nextRound?: boolean;
  /** Crash and slide: the bet ends with this word, and its stake is given back. */
  readonly ending?: string;
  /** Slide: only so many bets of the batch are taken. */
  readonly accepted?: number;
}

export interface Moods {
  /** Gives the function that ends it. A later one has the last word over an earlier one. */
  add(misbehaviour: Misbehaviour): () => void;
  clear(): void;
  /** Everything that is to happen to this request; each part of it has then been used once. */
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

/** Holds answers until `count` of them have gathered, then lets them go, the last one first. */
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
    // Far enough apart that no transport puts them back in order.
    await new Promise((resolve) => setTimeout(resolve, 15));
  }
}
