import { formatCoins } from '../../../common/money/wallet.ts';
import { outcomeOfBet } from '../../../common/outcome.ts';
import { lacksBalance } from '../../../common/refusals.ts';
import type { Outcome } from '../kit/bet.ts';
import { addScaleButtons } from '../kit/controls/scale-buttons.ts';
import { Unconfirmed } from '../kit/loops/hand-game.ts';
import { handGame } from '../kit/loops/mount.ts';
import { amountStakes, strictAmounts } from '../kit/loops/stakes.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { blackjackStrategyVendor } from './basic-strategy.ts';
import { createBlackjackControls } from './controls.ts';
import { type BlackjackSettings, decide, progressionOf } from './decide.ts';
import { describeFault, explainNoBet, keepFailure } from './failure.ts';
import { cardValue } from './hand.ts';
import { getActiveHandIndex } from './legal-actions.ts';
import { type BlackjackAction, type BlackjackRound, readRound } from './round.ts';
import { actionOf, blackjackScript, offeredActions, stepOf } from './script.ts';
import { createBlackjackStage } from './stage.ts';
import { createStakeNote } from './stake-note.ts';
import { unitStakes } from './stakes.ts';
import { FAILURES, SIDE_TEXTS } from './texts.ts';
import { checkOpening, checkTransition } from './transition.ts';

interface Choices {
  readonly settings: BlackjackSettings;
  readonly stopsAtWin: boolean;
  /** What a challenge or the balance forbids in this bet. "0:double": doubling the first hand of cards. */
  readonly denied: Set<string>;
  /** Actions that the casino has refused once because the balance was too low, in the same form. */
  readonly refused: Set<string>;
}

interface BlackjackResult extends Outcome {
  readonly round: BlackjackRound;
  readonly choices: Choices;
}

const RAISES: readonly BlackjackAction[] = ['double', 'split'];

function chooseAction(round: BlackjackRound, choices: Choices, isScripted: boolean): BlackjackAction {
  const offered = offeredActions(round, choices);
  const hand = round.player[getActiveHandIndex(round)];
  const action =
    hand &&
    decide(choices.settings, {
      cards: hand.cards.map(cardValue),
      dealer: cardValue(round.dealer.cards[0]!),
      handCount: round.player.length,
      legal: isScripted ? offered.filter((action) => !RAISES.includes(action)) : offered,
    });
  if (!action) throw new Error(FAILURES.noAction);
  return action;
}

globalThis.VornBlackjackStrategyVendor = blackjackStrategyVendor;

export const game = handGame<Choices, BlackjackRound, BlackjackResult>({
  id: 'blackjack',
  columns: ['BetId', 'Result', 'Totals', 'Multiplier', 'Bet Size', 'Payout'],
  advice: 'Check Bet Amount and currency conversion.',

  build(screen, desk) {
    const stage = createBlackjackStage();
    let isRunning = false;
    /** Whether hands may be doubled and split. Challenges forbid it: they set the stake of each bet. */
    let mayRaise = true;
    const stakes = unitStakes({
      own: amountStakes(desk, screen, strictAmounts),
      unit: desk.unit,
      progression: () => progressionOf(controls.read().strategy),
      isRunning: () => isRunning,
    });
    const note = createStakeNote(screen.amount, desk.unit, stakes.raised, () => isRunning);
    const showStrategy = (strategy: BlackjackSettings['strategy']) => {
      const progression = progressionOf(strategy);
      screen.layout.dataset.strategy = strategy;
      screen.layout.toggleAttribute('data-own-stakes', progression !== null);
      note.follow(mayRaise ? progression : null);
    };
    const controls = createBlackjackControls(note.element, showStrategy);
    // The note reacts to a new amount before the stakes know it. So it is shown again after each change.
    screen.changed.listen(note.show);
    desk.unit.changed.listen(note.show);
    const scales = addScaleButtons(screen.amount.input, 'base bet');
    screen.stage.classList.add('blackjack-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...controls.rows);
    screen.addStopRule(controls.stopRow);
    screen.layout.append(controls.chartDialog);

    /** The latest state of the bet on the table. */
    let held: BlackjackRound | null = null;
    const lock = () => {
      const isLocked = isRunning || held?.active === true;
      controls.lock(isLocked);
      screen.lockTabs(isLocked);
      for (const control of [screen.amount.input, ...scales]) control.disabled = isLocked;
    };

    return {
      settings: {
        ...controls.settings,
        mayRaise: {
          read: () => mayRaise,
          write(value) {
            mayRaise = value === true;
            showStrategy(controls.read().strategy);
          },
        },
      },
      stakes: {
        ...stakes,
        settled(result) {
          stakes.settled?.(result);
          note.show();
        },
      },
      choices: () => ({
        settings: controls.read(),
        stopsAtWin: controls.stopsAtWin(),
        denied: new Set(mayRaise ? [] : ['0:double', '0:split']),
        refused: new Set<string>(),
      }),
      request: (_, { amount, currency, identifier }) => ({ currency, amount, identifier }),

      async exchange(_, step, send) {
        try {
          return await send();
        } catch (error) {
          throw explainNoBet(step ? actionOf(step) : 'bet', step && held, error);
        }
      },
      follow(bet, { stake }, before, step) {
        const action = step ? actionOf(step) : 'bet';
        const round = readRound(bet);
        const fault =
          !round || round.currency !== stake.currency
            ? 'invalid'
            : before && step
              ? checkTransition(round, before, actionOf(step), stake.amount)
              : checkOpening(round, stake.amount);
        if (fault) {
          const record = keepFailure(describeFault(action, before, bet, fault));
          throw new Unconfirmed(FAILURES.unconfirmed(record));
        }
        held = round;
        return round;
      },
      // If a script makes no decision, the game plays on but never raises the script's stake.
      decide: ({ state, choices }) => stepOf(chooseAction(state, choices, desk.code.isActive())),
      refused({ hand: { state, choices }, step, body, text, isLast }) {
        const action = actionOf(step);
        if (!lacksBalance(body) || !RAISES.includes(action)) return text;
        const wish = `${getActiveHandIndex(state)}:${action}`;
        // The player may pay in money and resume the run. If the balance is still too low then, the hand is
        // played without this action.
        const isFirst = !choices.refused.has(wish);
        choices.refused.add(wish);
        if (isFirst && !isLast) return text;
        choices.denied.add(wish);
        return 'retry';
      },
      settle: (basics, { state, choices }) => ({
        ...basics,
        round: state,
        choices,
        side: outcomeOfBet(basics.amount, basics.payout, basics.multiplier),
      }),

      row: ({ side, round, amount, payout, currency, multiplier }) => [
        SIDE_TEXTS[side],
        round.player.map((hand) => hand.value).join(' / '),
        formatTimes(multiplier),
        formatCoins(amount, currency),
        formatCoins(payout, currency),
      ],
      localRule: ({ side }, { stopsAtWin }) => ({ enabled: stopsAtWin, matched: side === 'win' }),
      show(round) {
        if (!round) held = null;
        stage.show(round);
        lock();
      },
      draw: ({ multiplier, payout, currency }) => stage.settle(multiplier, formatCoins(payout, currency)),
      running(isOn) {
        isRunning = isOn;
        lock();
        note.show();
      },

      script: blackjackScript,
    };
  },
});
