import { element } from '../../dom.ts';
import { createCardHand, createPayoutSign } from '../kit/cards/table.ts';
import type { BaccaratDeal } from './baccarat-answer.ts';
import { createBaccaratBoard } from './baccarat-board.ts';
import type { BaccaratPlace } from './baccarat-model.ts';
import type { TableStage } from './table-game.ts';

/** Creates the table with both hands and the places for chips. */
export function createBaccaratStage(
  tools: HTMLElement,
): TableStage<readonly [value: string], BaccaratPlace, BaccaratDeal> {
  const player = createCardHand('Player', { 'data-side': 'player' });
  const banker = createCardHand('Banker', { 'data-side': 'banker' });
  const payout = createPayoutSign('baccaratMultiplier');
  const board = createBaccaratBoard();
  const hands = element(
    'div',
    { class: 'baccarat-hands' },
    player.element,
    element('div', { class: 'baccarat-middle' }, payout.element),
    banker.element,
  );
  for (const hand of [player, banker]) hand.show([null, null], null);

  return {
    elements: [element('div', { class: 'card-cloth baccarat-cloth' }, hands, board.element), tools],
    picked: board.picked,
    show: board.show,
    lock: board.lock,
    draw({ result, ...dealt }, { multiplier, payout: paid, winners }) {
      player.show(dealt.player.cards, dealt.player.score, result === 'player' ? 'ahead' : null);
      banker.show(dealt.banker.cards, dealt.banker.score, result === 'banker' ? 'ahead' : null);
      payout.show(multiplier, paid);
      board.mark(winners);
    },
  };
}
