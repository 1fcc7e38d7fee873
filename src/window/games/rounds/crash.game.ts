import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { field, numberInput } from '../kit/controls/fields.ts';
import { addScaleButtons } from '../kit/controls/scale-buttons.ts';
import { numberSetting } from '../kit/driver.ts';
import { handGame } from '../kit/loops/mount.ts';
import { exactAmounts } from '../kit/loops/stakes.ts';
import { readWhole } from '../kit/numbers.ts';
import { createCrashStage } from './crash-stage.ts';
import type { Slot } from './flight.ts';
import { createRoundHeader } from './header.ts';
import { CRASH } from './live-game.ts';
import { playRounds, type RoundResult, sentLabel } from './play.ts';
import { createStandingNote } from './standing.ts';

interface CrashChoices {
  readonly cashoutAt: number;
}

const INPUT = 'Check the bet amount and auto cashout (at least 1.01x).';

export const game = handGame<CrashChoices, readonly Slot[], RoundResult>({
  id: 'crash',
  columns: ['BetId', 'Bet', 'Crash', 'Cash out at', 'Multiplier', 'Payout'],
  gridClass: 'crash-results-grid',
  amount: { isWhole: true },
  amounts: exactAmounts,
  limitsAreHeard: true,
  label: sentLabel,
  advice: INPUT,

  build(screen, desk) {
    const target = numberInput({
      id: 'crashCashoutAt',
      min: LOWEST_CASHOUT,
      max: Number.MAX_SAFE_INTEGER,
      step: 0.01,
      value: 2,
    });
    addScaleButtons(screen.amount.input, 'bet amount');
    const times = element('span', { class: 'amount-unit', title: 'times the stake' }, '×');
    screen.addControl(field('Auto Cashout At', target, times));

    const rounds = playRounds<CrashChoices>({
      game: CRASH,
      desk,
      wagers: ({ cashoutAt }, { amount }) => [{ amount, cashoutAt }],
      variables: ([wager], { currency }) => ({
        amount: wager!.amount,
        currency,
        cashoutAt: wager!.cashoutAt,
      }),
      settled: desk.code.settleCrashBet,
    });
    const { feed, betting } = rounds;
    const stage = createCrashStage(feed, betting);
    const note = createStandingNote({
      id: 'crashBetNote',
      feed,
      betting,
      desk,
      advice: 'Choose your amount and auto cashout.',
      aim: 'out at',
    });
    screen.stage.classList.add('round-stage');
    screen.stage.append(createRoundHeader(CRASH, feed, screen), stage.element, note.element);
    desk.unloading.listen(stage.close);

    const cashoutAt = () => {
      const planned = desk.code.isActive() ? desk.code.getPlan()?.settings?.cashoutAt : null;
      const wanted = typeof planned === 'number' ? planned : readWhole(typedText(target));
      return wanted >= LOWEST_CASHOUT && wanted <= Number.MAX_SAFE_INTEGER ? wanted : null;
    };
    target.addEventListener('change', () => stage.aim(cashoutAt()));
    stage.aim(cashoutAt());

    return {
      ...rounds.play,
      settings: { cashoutAt: numberSetting(target) },
      choices() {
        const wanted = cashoutAt();
        return rounds.warning || wanted === null ? null : { cashoutAt: wanted };
      },
      whyNot: () => rounds.warning || INPUT,
      row: rounds.cells,
      show() {},
      draw() {},
      running: note.setRunning,
      doubt: note.doubt,
    };
  },
});
