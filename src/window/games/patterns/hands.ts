export type Hand = (typeof HANDS)[number];
export const HANDS = ['rock', 'paper', 'scissors'] as const;

const BEATS: Readonly<Record<Hand, Hand>> = { rock: 'scissors', paper: 'rock', scissors: 'paper' };

export function isHand(value: unknown): value is Hand {
  return HANDS.includes(value as Hand);
}

/** Reads a hand in any of the casino's spellings. Null: it can't be read. */
export function readHand(value: unknown): Hand | null {
  const text = String(value ?? '').toLowerCase();
  return HANDS.find((hand) => text.includes(hand.replace(/s$/, '')) || text === hand[0]) ?? null;
}

export interface Round {
  readonly player: Hand;
  readonly opponent: Hand;
  readonly kind: 'win' | 'draw' | 'lose';
}

function meet(player: Hand, opponent: Hand): Round {
  const kind = player === opponent ? 'draw' : BEATS[player] === opponent ? 'win' : 'lose';
  return { player, opponent, kind };
}

/**
 * Returns the rounds of a bet up to the first lost one. They also end before a hand of the opponent that
 * can't be read. If that is the first one, such hands count as draws instead.
 */
export function readRounds(
  guesses: readonly Hand[],
  rounds: unknown,
  playerRounds: unknown,
): readonly Round[] {
  const read = (value: unknown) => (Array.isArray(value) ? value.map(readHand) : []);
  const [opponents, players] = [read(rounds), read(playerRounds)];
  const play = (count: number, unreadable: 'end' | 'draw') => {
    const played: Round[] = [];
    for (let i = 0; i < count && played.at(-1)?.kind !== 'lose'; i++) {
      const player = players[i] ?? guesses[i]!;
      const opponent = opponents[i] ?? (unreadable === 'draw' ? player : null);
      if (!opponent) break;
      played.push(meet(player, opponent));
    }
    return played;
  };
  const played = play(guesses.length, 'end');
  return played.length > 0 ? played : play(Math.min(opponents.length, guesses.length), 'draw');
}

export const countWins = (rounds: readonly Round[]) => rounds.filter(({ kind }) => kind === 'win').length;
