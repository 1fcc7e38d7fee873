import type { Json } from '../../../common/json.ts';
import { handGame } from '../kit/loops/mount.ts';
import type { Slot, Wager } from './flight.ts';
import { createRoundHeader } from './header.ts';
import { SLIDE } from './live-game.ts';
import { playRounds, type RoundResult, sentLabel } from './play.ts';
import { createReel } from './reel.ts';
import { ADVICE, createSlots, readBets, shareOut } from './slots.ts';
import { createStandingNote } from './standing.ts';

interface SlideChoices {
  readonly wagers: readonly Wager[];
}

export const game = handGame<SlideChoices, readonly Slot[], RoundResult>({
  id: 'slide',
  columns: ['BetId', 'Bet', 'Amount', 'Slide', 'Target', 'Multiplier', 'Payout'],
  gridClass: 'slide-results-grid',
  maxRows: 100,
  amount: { limitsPer: 'round' },
  limitsAreHeard: true,
  label: sentLabel,
  advice: ADVICE,

  build(screen, desk) {
    const { unit, code } = desk;
    const slots = createSlots(screen, desk);
    screen.replaceAmount(...slots.rows);
    desk.betLimit.countRounds();

    const rounds = playRounds<SlideChoices>({
      game: SLIDE,
      desk,
      wagers: ({ wagers }, { amount }) => shareOut(wagers, amount, unit.quote(0).precision),
      variables: (wagers, { currency, identifier }) => ({
        currency,
        identifier,
        bets: wagers.map(({ amount, cashoutAt }) => ({ amount, cashoutAt })),
      }),
      settled: code.settleSlideBet,
    });
    const { feed, betting } = rounds;
    const note = createStandingNote({
      id: 'slideBetNote',
      feed,
      betting,
      desk,
      advice: 'Choose the amounts and targets for your next round.',
      aim: 'target',
    });
    screen.stage.classList.add('round-stage');
    screen.stage.append(createRoundHeader(SLIDE, feed, screen), createReel(feed, betting), note.element);

    const wagers = () => {
      if (!code.isActive()) return slots.wagers();
      const planned = readBets(code.getPlan()?.settings?.bets as Json);
      const named = planned?.map(({ amount, multiplier }) => ({ amount, cashoutAt: multiplier }));
      return named ?? 'The script has set no bets.';
    };

    return {
      ...rounds.play,
      stakes: slots.stakes,
      settings: { bets: slots.setting },
      choices() {
        const now = wagers();
        return rounds.warning || typeof now === 'string' ? null : { wagers: now };
      },
      whyNot: () => rounds.warning || String(wagers()),
      row: (result) => [String(result.place), ...rounds.cells(result)],
      show() {},
      draw() {},
      running(isRunning) {
        slots.lock(isRunning);
        note.setRunning(isRunning);
      },
      doubt: note.doubt,
    };
  },
});
