import { readRoulette } from './roulette-answer.ts';
import {
  covers,
  createRouletteSlip,
  getColor,
  groupStakes,
  labelOf,
  quoteRoulette,
  rouletteModel,
} from './roulette-model.ts';
import { createRouletteStage } from './roulette-stage.ts';
import { tableGame } from './table-game.ts';

globalThis.VornRouletteModel = rouletteModel;

export const game = tableGame({
  id: 'roulette',
  model: {
    createSlip: createRouletteSlip,
    quote: quoteRoulette,
    keyOf: ({ group, value }) => [group, value] as const,
  },
  labelOf,
  list: groupStakes,
  read: readRoulette,
  wins: covers,
  tell(number) {
    const color = getColor(number)!;
    return { text: String(number), mark: { 'data-color': color } };
  },
  createStage: createRouletteStage,
});
