import { formatAmountInput } from '../../../common/money/wallet.ts';
import { element, setText } from '../../dom.ts';
import type { AmountField } from '../kit/controls/amount-field.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { readWhole } from '../kit/numbers.ts';
import { mostUnits, type ProgressionMode } from './progression.ts';

/** Tells the player how high the strategy can raise the stake, and beside the amount, what the next bet is. */
export function createStakeNote(
  amount: Pick<AmountField, 'entry' | 'text' | 'shown' | 'notes'>,
  unit: Pick<DisplayUnit, 'name'>,
  /** Returns the next bet if the strategy has moved it. Null: the next bet is the typed amount. */
  raised: () => string | null,
  isRunning: () => boolean,
) {
  const note = element('div', { id: 'blackjackStakeNote', class: 'dice-advanced-hint' });
  const nextBet = element('span', { id: 'blackjackNextBet' });
  let mode: ProgressionMode | null = null;
  const show = () => {
    const isTyping = amount.entry !== amount.text;
    const next = mode && !isTyping ? raised() : null;
    if (next) setText(nextBet, ` Next bet: ${next}.`);
    else setText(nextBet, mode ? describeMost(mode, readWhole(amount.entry), unit.name) : '');
    // A new hint about the amount has replaced the old one, with all that stood there.
    amount.notes.at(-1)!.append(nextBet);
    const goesOn = next !== null && !isRunning();
    note.toggleAttribute('data-raised', goesOn);
    if (goesOn) setText(note, 'The losses of the last run still count, until you bet another amount.');
    else setText(note, mode ? describeRaise(mode) : '');
  };
  amount.shown.listen(show);
  return {
    element: note,
    show,
    follow(next: ProgressionMode | null) {
      mode = next;
      show();
    },
  };
}

function describeRaise(mode: ProgressionMode): string {
  const most = mostUnits(mode);
  return most === null ? 'Bets more after each win, without a limit.' : `Bets up to ${most} × the amount.`;
}

/** Stands beside Start in every window. In narrow ones, the player must scroll to read the rest. */
function describeMost(mode: ProgressionMode, typed: number, unitName: string): string {
  if (!(typed > 0)) return '';
  const most = mostUnits(mode);
  return most === null ? ' No upper limit.' : ` Up to ${formatAmountInput(most * typed)}\u00a0${unitName}.`;
}
