/*
 * Reads the goals of rock paper scissors: hands to win with each move, a number of wins with free
 * choice, or a sequence of moves. readMoves takes counts and emoji early, and readMoveSequence
 * reads moves written as words in a separate, later call. The check that readMoves returns must
 * run last, when multipliers and results are known too. onlyWins records whether draws are left
 * out of the count.
 */
import { says } from '../phrase.ts';
import { ANY_ORDER, isWholeBetween, type RuleReading } from './reading.ts';

const MOVES = 'rock | paper | scissors';
const SIGNS: Readonly<Record<string, string>> = {
  '🪨': 'rock',
  '📜': 'paper',
  '📄': 'paper',
  '📃': 'paper',
  '✂': 'scissors',
};
const MOST_HANDS = 20;

/** Reads which moves must win. Returns a function that finds conflicting goals at the end. */
export function readMoves(reading: RuleReading): () => void {
  const { goal } = reading;
  // The name of the game was removed from the text. Here it may have been the moves that must win.
  if (says(reading.rules, '(win | winning) [{N} times] with [the] rock [,] paper')) {
    reading.doubt('unsupported-rules');
  }
  // Drops the game's name where it is spelled out as three moves, so that it isn't left for
  // readMoveSequence.
  reading.take('(in | on | at | playing | with) [the] rock , paper [,] [and] scissors');
  readMoveCounts(reading);

  let isFreeChoice = false;
  reading.take('(win | winning) at least {N} or {N} hands of your [own] choice', ([one, other]) => {
    const hands = [Number(one), Number(other)];
    if (!hands.every((count) => isWholeBetween(count, 1, MOST_HANDS))) {
      return reading.doubt('unsupported-rps-hand-count');
    }
    // Either number is enough, so the smaller one is the goal: 'at least 3 or 4 hands' gives 3
    // hits.
    reading.aim('hits', Math.min(...hands));
    reading.aim('onlyWins', true);
    isFreeChoice = true;
  });

  readMoveSigns(reading);
  for (const wording of ['no draws', 'only wins [count]', "draws (cannot | can't) be on [the] bet"]) {
    reading.take(wording, () => reading.aim('onlyWins', true));
  }
  // Counted hands must be wins unless the text said otherwise. The ??= keeps the false that
  // readMoveCounts sets when draws may be on the bet.
  if (goal.handCounts) goal.onlyWins ??= true;
  if (goal.sequence) reading.take('your winning move must follow this sequence from start to finish');

  return () => {
    const { sequence, multiplier, result, hits } = goal;
    const other = sequence ?? multiplier ?? result;
    // Free choice excludes a sequence, multiplier or result. Hand counts exclude these and also a
    // separate number of hits.
    if ((isFreeChoice && other !== undefined) || (goal.handCounts && (other ?? hits) !== undefined)) {
      reading.doubt('conflicting-rps-goals');
    }
  };
}

function readMoveCounts(reading: RuleReading): void {
  const counts: Record<string, number> = {};
  const refuse = () => reading.doubt('unsupported-rps-hand-count');
  reading.take(
    '[exactly] {N} {rock | rocks | paper | papers | scissor | scissors}',
    ([digits, word = ''], { before }) => {
      // Folds to the names in MOVES: 'rocks' loses its s, 'scissor' gains one, and the lookbehind
      // protects the s of 'scissors'.
      const move = word
        .toLowerCase()
        .replace(/^scissors?$/, 'scissors')
        .replace(/(?<!scissor)s$/, '');
      const count = Number(digits);
      // Also refuses a move that was counted before, and a number after a plus or minus sign, such
      // as the 3 in '2-3 rocks', which is part of a larger expression.
      if (!isWholeBetween(count, 1, MOST_HANDS) || move in counts || /[-+]\s*$/.test(before)) return refuse();
      counts[move] = count;
    },
  );
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0);
  if (total === 0) return;
  // Each count may be in range while the sum is not: 10 rock and 11 paper make 21 hands.
  if (total > MOST_HANDS) refuse();
  reading.aim('handCounts', counts);
  // Object keys keep the order in which they were added, so '2 rock, 1 paper' is to be played with
  // rock first unless any order is allowed.
  if (reading.says(ANY_ORDER)) reading.take(ANY_ORDER);
  else reading.aim('handOrder', Object.keys(counts));
  reading.take("draws (do not | don't) count but can be on [the] bet", () => reading.aim('onlyWins', false));
}

/** Reads moves that are written as emoji after a colon: '🪨📜✂️'. */
function readMoveSigns(reading: RuleReading): void {
  const lead =
    '[in | with | by | using] [the | this | your] [following | exact | winning] ' +
    '(sequence | order | pattern | combination | moves) [,] [from [the] beginning to [the] end] :';
  reading.take(`${lead} {SIGNS}`, ([found = ''], { after }) => {
    // Removes separators and the variation selector U+FE0F, which would otherwise count as a sign
    // of its own after the scissors. An unknown sign becomes undefined and makes the two lengths
    // below differ.
    const moves = [...found.replace(/[\uFE0F\s,>]/g, '')].map((sign) => SIGNS[sign]);
    const known = moves.filter((move) => move !== undefined);
    // More move emoji later in the text mean that the list was cut short, and a partial sequence
    // would be the wrong goal.
    const goesOn = Object.keys(SIGNS).some((sign) => after.includes(sign));
    if (!goesOn && known.length === moves.length && isWholeBetween(moves.length, 1, MOST_HANDS)) {
      return reading.aim('sequence', known);
    }
    reading.doubt('unsupported-rps-sequence');
    return false;
  });
}

/** Reads moves that are written as words. */
export function readMoveSequence(reading: RuleReading): void {
  reading.takeSequence(MOVES, (moves) => reading.aim('sequence', moves));
}
