import { fieldsOf } from '../../../common/json.ts';
import { actionButton, element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { createMolesControls } from './controls.ts';
import { createLawn } from './lawn.ts';
import { type MoleRound, type Picks, playedRounds, readRounds } from './model.ts';

interface MolesChoices {
  readonly molesCount: number;
  readonly picks: Picks;
}

interface MolesResult extends Outcome, MolesChoices {
  /** Up to the first miss. */
  readonly rounds: readonly MoleRound[];
  readonly isHit: boolean;
}

export const game = intervalGame<MolesChoices, MolesResult>({
  id: 'moles',
  columns: ['BetId', 'Moles', 'Picks', 'Rounds', 'Bet Size', 'Payout'],
  gridClass: 'moles-grid',
  endsWithoutPicks: true,

  build(screen, { unit }) {
    const controls = createMolesControls(Math.random);
    const lawn = createLawn();
    const note = element('span', { class: 'moles-note' });
    const tool = (id: string, caption: string, act: () => void) =>
      actionButton(act, { id, class: 'button moles-btn' }, caption);
    screen.stage.classList.add('moles-stage');
    screen.stage.append(
      lawn.element,
      element(
        'div',
        { class: 'moles-toolbar' },
        tool('molesUndo', '↶ Undo', controls.undo),
        tool('molesClear', 'Clear', controls.clear),
        note,
      ),
    );
    screen.addControl(...controls.rows);
    screen.addStopRule(controls.stopRow);

    const show = () => {
      screen.summary.textContent = controls.summary();
      note.textContent = '';
      lawn.show(controls.picks);
    };
    lawn.clicked.listen(controls.add);
    controls.changed.listen(show);
    show();

    return {
      settings: controls.settings,
      choices() {
        const { moles, picks } = controls;
        if (picks.length > 0) return { molesCount: moles, picks };
        note.textContent = 'Completa todas las rondas antes de iniciar.';
        return null;
      },
      whyNot: () => 'Pick a hole for each round.',
      request: ({ molesCount, picks }, { amount, currency, identifier }) => ({
        amount,
        currency,
        identifier,
        molesCount,
        picks,
      }),
      read(bet, basics, _choices, request) {
        const { picks } = request as MolesChoices;
        const state = fieldsOf(bet.state);
        const rounds = playedRounds(readRounds(picks, state.rounds));
        const isHit = rounds.every((round) => round.isHit);
        const molesCount = Number(state.molesCount) || controls.moles;
        return { ...basics, molesCount, picks, rounds, isHit, side: isHit ? 'win' : 'loss' };
      },
      row: ({ amount, payout, currency, molesCount, picks, rounds }) => [
        String(molesCount),
        drawPills(picks.map((hole) => ({ look: 'pick', text: String(hole + 1) }))),
        drawPills(rounds.map(tellRound)),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ isHit }) => controls.judge(isHit),
      draw: ({ rounds }) => lawn.play(rounds.at(-1)!),
    };
  },
});

/** A hit shows the picked hole, a miss the first hole that had a mole. */
function tellRound({ pick, moles, isHit }: MoleRound) {
  if (isHit) return { look: 'hit', text: String(pick + 1) };
  return { look: 'miss', text: moles[0] === undefined ? '--' : String(moles[0] + 1) };
}

function drawPills(pills: readonly { readonly look: string; readonly text: string }[]): HTMLElement {
  const spaced = pills.flatMap(({ look, text }, i) => [
    ...(i > 0 ? [' '] : []),
    element('span', { class: `moles-pill ${look}` }, text),
  ]);
  return element('span', { class: 'moles-pills' }, ...spaced);
}
