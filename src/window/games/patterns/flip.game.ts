import { fieldsOf } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { CASINO_BET_FRAGMENT } from '../kit/bet-fragment.ts';
import { checkBox } from '../kit/controls/fields.ts';
import { checkSetting } from '../kit/driver.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { createCoin, drawThrows } from './coin.ts';
import { createPattern, worthOf } from './pattern.ts';
import { type CoinSide, readThrows, type Throws } from './throws.ts';

interface FlipResult extends Outcome {
  readonly throws: Throws;
}

interface FlipRequest {
  readonly variables: { readonly guesses: readonly CoinSide[] };
}

const FLIP_BET = `mutation FlipBet(
  $amount: Float!
  $currency: CurrencyEnum!
  $identifier: String
  $guesses: [FlipConditionEnum!]!
) {
  flipBet(amount: $amount, currency: $currency, identifier: $identifier, guesses: $guesses) {
    ...CasinoBet
    state { ...CasinoGameFlip }
  }
}
${CASINO_BET_FRAGMENT}
fragment CasinoGameFlip on CasinoGameFlip {
  currentRound
  payoutMultiplier
  playedRounds
  flips
}`;

export const game = intervalGame<readonly CoinSide[], FlipResult>({
  id: 'flip',
  columns: ['BetId', 'Coins', 'Rounds', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'flip-results-grid',
  amount: { hint: '≈', stopHints: '~' },
  noToken: 'API Key no disponible.',

  build(screen, { unit }) {
    const pattern = createPattern<CoinSide>({
      name: 'flip',
      title: 'Flip Pattern',
      columns: 5,
      guesses: ['tails', 'heads'],
      attribute: 'data-side',
      draw: (side) => [element('span', { class: `flip-mini ${side}` })],
    });
    const stopOnWin = checkBox('flipStopOnAnyWin', 'Stop on any win');
    const coin = createCoin();
    screen.stage.classList.add('pattern-stage', 'flip-stage');
    screen.stage.append(coin.element, pattern.element);
    screen.addControl(pattern.roundsRow);
    screen.addStopRule(stopOnWin.row, pattern.resetButton);

    const judge = (multiplier: number) => ({ enabled: stopOnWin.input.checked, matched: multiplier > 0 });
    return {
      settings: { ...pattern.settings, stopOnAnyWin: checkSetting(stopOnWin.input) },
      choices: pattern.read,
      request: (guesses, { amount, currency, identifier }) => ({
        query: FLIP_BET,
        variables: { amount, currency, identifier, guesses },
      }),
      read(bet, basics, _guesses, request) {
        const { guesses } = (request as FlipRequest).variables;
        const { flips } = fieldsOf(bet.state);
        const won = basics.multiplier > 0;
        return { ...basics, throws: readThrows(guesses, flips, won), side: won ? 'win' : 'loss' };
      },
      row({ amount, payout, multiplier, currency, throws }) {
        const { right } = throws;
        return [
          drawThrows(throws),
          `Round ${right}`,
          `${worthOf(multiplier, right).toFixed(2)}x`,
          unit.formatMoneyCell(amount, currency),
          unit.formatMoneyCell(payout, currency),
        ];
      },
      localRule: ({ multiplier }) => judge(multiplier),
      draw: ({ throws }) => coin.show(throws),
    };
  },
});
