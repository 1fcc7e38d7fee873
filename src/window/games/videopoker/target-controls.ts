import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import type { Rank } from '../kit/cards/card.ts';
import { checkBox, field, selectInput } from '../kit/controls/fields.ts';
import { checkSetting, type Setting, textSetting } from '../kit/driver.ts';
import { CATEGORIES, type Category, RANKS } from './hand.ts';

export interface TargetControls {
  readonly rows: readonly HTMLElement[];
  readonly select: HTMLSelectElement;
  readonly settings: Readonly<Record<string, Setting>>;
  readonly changed: Signal<void>;
  readonly category: Category;
  /** Has the same effect as a choice of the player in `select`. */
  choose(category: Category): void;
  /** Returns the category and the details that belong to it. Together, they may be no valid target. */
  readTarget(): object;
}

/** The lowest rank of each straight, by its highest rank. */
const STRAIGHT_STARTS: Readonly<Partial<Record<Rank, string>>> = {
  5: 'A',
  6: '2',
  7: '3',
  8: '4',
  9: '5',
  10: '6',
  J: '7',
  Q: '8',
  K: '9',
  A: '10',
};

const SUIT_OPTIONS = [
  ['', 'Any'],
  ['S', '♠ Spades'],
  ['H', '♥ Hearts'],
  ['D', '♦ Diamonds'],
  ['C', '♣ Clubs'],
] as const;

/** Creates the controls for the target hand: its category, and the details for this category. */
export function createTargetControls(): TargetControls {
  const changed = new Emitter();
  const select = selectInput(
    'vpStrategy',
    Object.entries(CATEGORIES).map(([key, { label }]) => [key, label]),
  );
  select.value = 'fullHouse' satisfies Category;

  const ranks = (id: string) => selectInput(id, [['', 'Any'], ...RANKS]);
  const tripleRank = ranks('vpTripleRank');
  const tripleRankAlt = ranks('vpTripleRankAlt');
  const pairRank = ranks('vpPairRank');
  const secondPairRank = ranks('vpSecondPairRank');
  const rank = ranks('vpRank');
  const straightHigh = selectInput('vpStraightHigh', [
    ['', 'Any'],
    ...RANKS.slice(RANKS.indexOf('5')).map((high) => [high, `${STRAIGHT_STARTS[high]} – ${high}`] as const),
  ]);
  const suit = selectInput('vpSuit', SUIT_OPTIONS);
  const pattern = element('input', {
    id: 'vpPattern',
    class: 'input',
    type: 'text',
    maxlength: 30,
    placeholder: 'KKKQQ or 10JQKA',
  });
  const eitherRole = checkBox('vpFullHouseEitherRole', 'Either rank can be the trio');

  const tripleField = field('Three of a kind rank', tripleRank);
  const pairField = field('Pair rank', pairRank);
  const pair = (...rows: HTMLElement[]) => element('div', { class: 'vp-option-pair' }, ...rows);
  const options: readonly (readonly [row: HTMLElement, categories: readonly Category[]])[] = [
    [pair(tripleField, field('Or rank', tripleRankAlt)), ['fullHouse']],
    [pairField, ['fullHouse', 'twoPair']],
    [eitherRole.row, ['fullHouse']],
    [field('Second pair rank', secondPairRank), ['twoPair']],
    [field('Rank', rank), ['fourOfAKind', 'threeOfAKind', 'jacksOrBetter']],
    [field('Straight range', straightHigh), ['straight', 'straightFlush']],
    [field('Suit', suit), ['flush', 'straightFlush', 'royalFlush', 'pattern']],
    [field('Five ranks', pattern), ['pattern']],
  ];
  const category = () => select.value as Category;

  const updateTargetControls = () => {
    for (const [row, categories] of options) row.hidden = !categories.includes(category());
    const isEither = category() === 'fullHouse' && eitherRole.input.checked;
    tripleRankAlt.disabled = isEither;
    tripleField.querySelector('label')!.textContent = isEither ? 'First rank' : 'Three of a kind rank';
    pairField.querySelector('label')!.textContent = isEither ? 'Second rank' : 'Pair rank';
    changed.emit();
  };
  const root = element(
    'div',
    { class: 'vp-target' },
    field(
      'Target hand',
      select,
      element('div', { class: 'dice-advanced-hint' }, 'Gives up smaller wins for this hand.'),
    ),
    ...options.map(([row]) => row),
  );
  root.addEventListener('change', updateTargetControls);
  updateTargetControls();

  return {
    rows: [root],
    select,
    changed,
    settings: {
      target: textSetting(select),
      tripleRank: textSetting(tripleRank),
      tripleRankAlt: textSetting(tripleRankAlt),
      pairRank: textSetting(pairRank),
      eitherRole: checkSetting(eitherRole.input),
      secondPairRank: textSetting(secondPairRank),
      rank: textSetting(rank),
      straightHigh: textSetting(straightHigh),
      suit: textSetting(suit),
      pattern: textSetting(pattern),
    },
    get category() {
      return category();
    },
    choose(wanted) {
      select.value = wanted;
      select.dispatchEvent(new Event('change', { bubbles: true }));
    },
    readTarget() {
      const isUsed = (control: HTMLElement) =>
        options.some(([row, categories]) => row.contains(control) && categories.includes(category()));
      const given = (name: string, control: HTMLInputElement | HTMLSelectElement) =>
        isUsed(control) && control.value.trim() ? { [name]: control.value.trim() } : {};
      const isFullHouse = category() === 'fullHouse';
      const trio =
        isFullHouse && eitherRole.input.checked
          ? { fullHouseRanks: [tripleRank.value, pairRank.value] }
          : {
              ...(isFullHouse && tripleRankAlt.value
                ? { tripleRanksAny: [tripleRank.value, tripleRankAlt.value] }
                : given('tripleRank', tripleRank)),
              ...given('pairRank', pairRank),
            };
      return {
        category: category(),
        ...trio,
        ...given('secondPairRank', secondPairRank),
        ...given('rank', rank),
        ...given('straightHigh', straightHigh),
        ...given('suit', suit),
        ...given('pattern', pattern),
      };
    },
  };
}
