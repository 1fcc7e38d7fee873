import { fieldsOf } from '../../../common/json.ts';
import type { LocalRule, Outcome } from '../kit/bet.ts';
import { CASINO_BET_FRAGMENT } from '../kit/bet-fragment.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { createPlinkoControls, type PlinkoChoices } from './controls.ts';
import { landingBin, meetsTarget, type Path, readPath } from './model.ts';
import { payTable } from './paytables.ts';
import { createPlinkoStage } from './stage.ts';

interface PlinkoResult extends Outcome {
  readonly risk: string;
  readonly rows: number;
  readonly path: Path | null;
  readonly bin: number | null;
  readonly localRule: LocalRule;
}

const PLINKO_BET = `mutation PlinkoBet(
  $amount: Float!
  $currency: CurrencyEnum!
  $rows: Int!
  $risk: CasinoGamePlinkoRiskEnum!
  $identifier: String!
) {
  plinkoBet(amount: $amount, currency: $currency, rows: $rows, risk: $risk, identifier: $identifier) {
    ...CasinoBet
    state { ...CasinoGamePlinko }
  }
}
${CASINO_BET_FRAGMENT}
fragment CasinoGamePlinko on CasinoGamePlinko {
  risk
  rows
  path
}`;

export const game = intervalGame<PlinkoChoices, PlinkoResult>({
  id: 'plinko',
  columns: ['BetId', 'Risk', 'Rows', 'Bin', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'plinko-results-grid',

  build(screen, { unit }) {
    const controls = createPlinkoControls();
    const stage = createPlinkoStage(screen.summary, screen.history);
    screen.stage.classList.add('plinko-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(...controls.rows);
    screen.addStopRule(...controls.stopRows);

    const showBoard = () => {
      const { risk, rows, target } = controls.read();
      stage.show(risk, rows, target);
    };
    controls.changed.listen(showBoard);
    stage.binPicked.listen(controls.pick);
    showBoard();

    return {
      settings: controls.settings,
      choices: controls.read,
      request: ({ rows, risk }, { currency, amount, identifier }) => ({
        query: PLINKO_BET,
        operationName: 'PlinkoBet',
        variables: { currency, amount, rows, risk, identifier },
      }),
      read(bet, basics, { risk, rows, target }) {
        const state = fieldsOf(bet.state);
        const path = readPath(state.path, rows);
        const bin = path && landingBin(path);
        const multiplier = bin === null ? basics.multiplier : payTable(risk, rows)[bin]!;
        return {
          ...basics,
          risk,
          rows,
          path,
          bin,
          multiplier,
          side: multiplier >= 1 ? 'win' : 'loss',
          localRule: {
            enabled: controls.stopsOnTarget(),
            matched: meetsTarget({ bin, multiplier, rows }, target),
          },
        };
      },
      row: ({ amount, payout, currency, risk, rows, bin, multiplier }) => [
        risk,
        String(rows),
        bin === null ? '-' : String(bin + 1),
        `${multiplier.toFixed(2)}x`,
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ localRule }) => localRule,
      draw: stage.drop,
      // The stage adds the result to the latest results itself, when the ball has landed.
      pill: () => null,
    };
  },
});
