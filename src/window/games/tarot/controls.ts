import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { checkBox, exclusive, field, numberInput, selectInput, showInUse } from '../kit/controls/fields.ts';
import { createLevelSelect } from '../kit/controls/levels.ts';
import { markTarget, offerMultipliers } from '../kit/controls/multiplier-stop.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { reaches } from '../kit/multipliers.ts';
import { readWhole } from '../kit/numbers.ts';
import { cardValues, mostTotal, POSITIONS, type Position, positions, type TarotStop } from './model.ts';

export interface TarotControls {
  readonly difficulty: ReturnType<typeof createLevelSelect>;
  readonly stopRows: readonly HTMLElement[];
  readonly settings: Readonly<Record<string, Setting>>;
  stop(): TarotStop;
}

export function createTarotControls(): TarotControls {
  const difficulty = createLevelSelect('tarotDifficulty');
  const total = checkBox('tarotStopTotal', 'Stop Total or Higher');
  const totalTarget = numberInput({ id: 'tarotTotalTarget', value: '', min: 0, isOptional: true });
  const card = checkBox('tarotStopCard', 'Stop Exact Card');
  const position = selectInput('tarotPosition', Object.entries(POSITIONS));
  const cardTarget = selectInput('tarotCardTarget', []);
  exclusive(total.input, card.input);

  const offerCards = () => {
    const values = cardValues(difficulty.level() ?? 'easy', position.value as Position);
    offerMultipliers(cardTarget, values);
  };
  const markTotal = () => {
    showInUse(totalTarget, total.input.checked);
    markTarget(totalTarget, total.input.checked, (target) =>
      reaches(mostTotal(difficulty.level() ?? 'easy'), target),
    );
  };
  const markCard = () => {
    for (const select of [position, cardTarget]) showInUse(select, card.input.checked);
  };
  for (const select of [difficulty.select, position]) select.addEventListener('change', offerCards);
  for (const control of [difficulty.select, totalTarget, total.input]) {
    control.addEventListener('change', markTotal);
  }
  card.input.addEventListener('change', markCard);
  offerCards();
  markTotal();
  markCard();

  return {
    difficulty,
    stopRows: [
      element('div', { class: 'tarot-stop' }, total.row, field('Total Multiplier', totalTarget)),
      element(
        'div',
        { class: 'tarot-stop tarot-card-targets' },
        card.row,
        field('Position', position),
        field('Multiplier', cardTarget),
      ),
    ],
    settings: {
      difficulty: difficulty.setting,
      stopTotal: checkSetting(total.input),
      totalTarget: numberSetting(totalTarget),
      stopCard: checkSetting(card.input),
      position: textSetting(position),
      cardTarget: numberSetting(cardTarget),
    },
    stop: () => ({
      mode: total.input.checked ? 'total' : card.input.checked ? 'card' : '',
      totalTarget: readWhole(typedText(totalTarget)),
      position: positions.find((one) => one === position.value) ?? 'left',
      cardTarget: readWhole(cardTarget.value),
    }),
  };
}
