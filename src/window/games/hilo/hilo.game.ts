import { element } from '../../dom.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { pieces } from '../kit/loops/identifier.ts';
import { handGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createHiloControls } from './controls.ts';
import { endedHand, followHand } from './follow.ts';
import { watchHits } from './hit-watch.ts';
import { type HiloHand, type HiloPlan, handText, nextGuess, stopRule } from './plans.ts';
import { cashOut, guessing, hiloScript, scriptPlan } from './script.ts';
import { createHiloTable } from './table.ts';

interface HiloResult extends Outcome {
  readonly hand: HiloHand;
  readonly rule: LocalRule;
}

const PACE_MS = 350;

export const game = handGame<HiloPlan, HiloHand, HiloResult>({
  id: 'hilo',
  columns: ['BetId', 'Cards', 'Opened', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'hilo-results-grid',
  paceMs: PACE_MS,
  hitsAfterStop: true,
  makeIdentifier: pieces(1),
  advice: 'Check the amount and the way to play.',
  unconfirmed:
    'Hilo state could not be confirmed. Check the active hand. If it is open, finish it on the casino’s site, then you can start again.',

  build(screen, desk) {
    const { unit } = desk;
    const hits = watchHits(desk);
    const table = createHiloTable();
    const controls = createHiloControls(Math.random);
    screen.stage.classList.add('hilo-stage');
    screen.stage.append(...table.elements);
    screen.addControl(controls.held, controls.cashoutRow);
    screen.addStopRule(controls.stopRow);

    const showStart = () => {
      if (screen.runState() !== 'idle') return;
      const plan = controls.plan();
      if (typeof plan !== 'string') table.show({ cards: [plan.startCard], guesses: [], multiplier: 0 });
    };
    controls.changed.listen(showStart);
    showStart();

    return {
      settings: controls.settings,
      choices() {
        if (desk.code.isActive()) return scriptPlan(desk.code.getPlan()?.settings?.startCard, Math.random);
        const plan = controls.plan();
        return typeof plan === 'string' ? null : plan;
      },
      whyNot() {
        const plan = controls.plan();
        return typeof plan === 'string' ? plan : 'The script has set no start card.';
      },
      request: ({ startCard: { suit, rank } }, { identifier, currency, amount }) => ({
        identifier,
        currency,
        amount,
        startCard: { suit, rank },
      }),
      async exchange({ stake }, step, send) {
        const bet = await send();
        return step ? endedHand(bet, stake.amount, step) : bet;
      },
      follow(bet, { choices }, before, step) {
        const hand = followHand(bet, choices.startCard, before, step);
        return hand && { ...hand, told: bet.state };
      },
      decide({ state, choices, stake: { identifier } }, isLast) {
        const guess = nextGuess(choices, state, controls.cashoutAt(), isLast);
        return guess ? guessing(guess) : cashOut(identifier);
      },
      isOpen: () => !hits.isWaiting(),
      // A refusal leaves the hand as it was, so the same step is tried again.
      refused: () => 'retry',
      settle(basics, { state, choices }) {
        const hand = { ...state, multiplier: basics.multiplier };
        const rule = stopRule(choices, hand, controls.cashoutAt(), controls.stopsOnTarget());
        if (rule.matched && choices.isGoal) hits.add(basics.id);
        return { ...basics, hand, rule, side: basics.multiplier > 0 ? 'win' : 'loss' };
      },
      row: ({ hand, multiplier, amount, payout, currency }) => [
        element('span', { title: handText(hand) }, handText(hand)),
        String(hand.cards.length),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ rule }) => rule,
      show: table.show,
      draw: ({ hand }) => table.end(hand),
      script: hiloScript,
      running(isRunning) {
        controls.held.disabled = isRunning;
        // A hit of an earlier run can't end this run, so its public number is not needed.
        if (isRunning) hits.forget();
      },
    };
  },
});
