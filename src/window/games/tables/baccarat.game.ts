import { type BaccaratDeal, readBaccarat } from './baccarat-answer.ts';
import {
  baccaratModel,
  createBaccaratSlip,
  isWinningSelection,
  labelOf,
  listStakes,
  quoteBaccarat,
} from './baccarat-model.ts';
import { createBaccaratStage } from './baccarat-stage.ts';
import { tableGame } from './table-game.ts';

globalThis.VornBaccaratModel = baccaratModel;

export const game = tableGame({
  id: 'baccarat',
  model: {
    createSlip: createBaccaratSlip,
    quote: quoteBaccarat,
    keyOf: ({ value }) => [value] as const,
  },
  labelOf,
  list: listStakes,
  read: readBaccarat,
  wins: (value, { result }: BaccaratDeal) => isWinningSelection(value, result),
  isPush: ({ result }) => result === 'tie',
  tell: ({ result }) => ({
    text: labelOf(result),
    mark: { 'data-result': result },
  }),
  listsMultiplier: true,
  createStage: createBaccaratStage,
});
