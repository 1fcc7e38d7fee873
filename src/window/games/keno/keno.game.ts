import { KENO_RISKS } from '../../../common/choices.ts';
import { fieldsOf, type Json } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { field, selectInput, wordOptions } from '../kit/controls/fields.ts';
import { textSetting } from '../kit/driver.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { createKenoBoard } from './board.ts';
import { MAX_PICKS, payoutsOf, type Risk, readDraw, type Target } from './model.ts';
import { createPayoutTable } from './payouts.ts';
import { createTarget } from './target.ts';

interface KenoChoices {
  readonly risk: Risk;
  readonly picks: readonly number[];
}

interface KenoResult extends Outcome {
  readonly risk: string;
  readonly picks: readonly number[];
  readonly drawn: readonly number[];
  readonly hits: number;
  /** The player's target at the moment when the result came. */
  readonly target: Target | null;
}

export const game = intervalGame<KenoChoices, KenoResult>({
  id: 'keno',
  columns: ['BetId', 'Picks', 'Result', 'Risk', 'Multiplier', 'Payout'],
  gridClass: 'keno-results-grid',
  amount: { digits: 'fixed', hint: '≈', stopHints: '≈' },
  endsWithoutPicks: true,

  build(screen, { unit }) {
    const board = createKenoBoard();
    const target = createTarget();
    const payouts = createPayoutTable(target.choose);
    screen.stage.classList.add('keno-panel');
    screen.stage.append(board.element, payouts.element);

    const risk = selectInput('kenoRisk', wordOptions(KENO_RISKS));
    screen.addControl(element('div', { class: 'keno-difficulty' }, field('Difficulty', risk)));
    screen.addStopRule(target.row);

    const choices = () => ({ risk: risk.value as Risk, picks: board.picks() });
    let lastHits: number | null = null;
    const line = () => payoutsOf(choices().risk, choices().picks.length);
    const renderKenoPayouts = () => payouts.show(line(), target.read()?.hits, lastHits);
    const changeLine = () => {
      lastHits = null;
      target.offer(line());
    };
    target.changed.listen(renderKenoPayouts);
    board.picked.listen(changeLine);
    risk.addEventListener('change', changeLine);
    changeLine();

    return {
      settings: {
        risk: textSetting(risk),
        numbers: { read: () => [...board.picks()], write: (numbers) => board.pick(readPicks(numbers)) },
        ...target.settings,
      },
      choices: () => (board.picks().length > 0 ? choices() : null),
      whyNot: () => `Pick one to ${MAX_PICKS} numbers.`,
      request: ({ risk, picks }, { amount, currency }) => ({
        risk,
        numbers: picks.map((number) => number - 1),
        amount,
        currency,
      }),
      read(bet, basics, choices) {
        const state = fieldsOf(bet.state);
        const draw = readDraw(state);
        if (draw.picks.length === 0 && draw.drawn.length === 0) return null;
        return {
          ...basics,
          risk: typeof state.risk === 'string' ? state.risk : choices.risk,
          ...draw,
          target: target.read(),
          side: basics.payout > basics.amount ? 'win' : 'loss',
        };
      },
      row: ({ picks, drawn, risk, multiplier, payout, currency }) => [
        picks.join(', ') || '-',
        resultCell(picks, drawn),
        risk,
        `${multiplier.toFixed(2)}x`,
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: (result) => target.judge(result, result.target),
      draw({ drawn, hits, picks, risk }) {
        board.show(drawn);
        lastHits = payoutsOf(risk, picks.length) === line() ? hits : null;
        renderKenoPayouts();
      },
    };
  },
});

function readPicks(numbers: Json): readonly number[] {
  return Array.isArray(numbers) ? numbers.map(Number) : [];
}

function resultCell(picks: readonly number[], drawn: readonly number[]): HTMLElement {
  const numbers = picks.map((number) => {
    const look = drawn.includes(number) ? 'keno-result-hit' : 'keno-result-miss';
    return element('span', { class: look }, String(number));
  });
  return element('span', { class: 'keno-result-cells' }, ...(numbers.length > 0 ? numbers : ['-']));
}
