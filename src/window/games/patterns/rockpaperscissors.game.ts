import { fieldsOf } from '../../../common/json.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { createDuel, drawRounds } from './duel.ts';
import { judgeBet, type StopOptions, sideOf } from './goal.ts';
import { createHandIcon } from './hand-icon.ts';
import { countWins, type Hand, type Round, readRounds } from './hands.ts';
import { createPattern, worthOf } from './pattern.ts';
import { createRpsStop, INVALID_GOAL } from './rps-stop.ts';

interface RpsChoices {
  readonly guesses: readonly Hand[];
  readonly stop: StopOptions;
}

interface RpsResult extends Outcome {
  readonly rounds: readonly Round[];
  readonly rule: LocalRule;
}

export const game = intervalGame<RpsChoices, RpsResult>({
  id: 'rockpaperscissors',
  columns: ['BetId', 'Hands', 'Rounds', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'rps-results-grid',
  amount: { id: 'rpsAmount', hint: '≈', stopHints: '~' },

  build(screen, { unit }) {
    const pattern = createPattern<Hand>({
      name: 'rps',
      title: 'RPS Pattern',
      columns: 4,
      guesses: ['paper', 'rock', 'scissors'],
      attribute: 'data-hand',
      draw: (hand) => [createHandIcon(hand, 'board')],
    });
    const stop = createRpsStop();
    const duel = createDuel();
    screen.stage.classList.add('pattern-stage', 'rps-stage');
    screen.stage.append(duel.element, pattern.element);
    screen.addControl(pattern.roundsRow);
    screen.addStopRule(...stop.rows, pattern.resetButton);

    return {
      settings: { ...pattern.settings, ...stop.settings },
      mayStart: () => stop.read() !== null,
      choices() {
        const options = stop.read();
        return options && { guesses: pattern.read(), stop: options };
      },
      whyNot: () => INVALID_GOAL,
      request: ({ guesses }, { currency, amount, identifier }) => ({ currency, amount, identifier, guesses }),
      read(bet, basics, { stop }, request) {
        const { guesses } = request as RpsChoices;
        const state = fieldsOf(bet.state);
        const rounds = readRounds(guesses, state.rounds, state.playerRounds);
        const side = sideOf(basics.multiplier);
        return { ...basics, rounds, rule: judgeBet(bet, guesses, rounds, stop), side };
      },
      row: ({ amount, payout, multiplier, currency, rounds }) => [
        drawRounds(rounds),
        `Round ${rounds.filter(({ kind }) => kind !== 'lose').length}`,
        `${worthOf(multiplier, countWins(rounds)).toFixed(2)}x`,
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ rule }) => rule,
      draw: ({ rounds }) => duel.show(rounds),
    };
  },
});
