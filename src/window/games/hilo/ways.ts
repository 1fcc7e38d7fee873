import { element } from '../../dom.ts';
import { isRed, type PlayingCard, type Suit } from '../kit/cards/card.ts';
import { checkBox, field, numberInput, selectInput } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import {
  type Direction,
  PATTERN_HELP,
  parsePatternCards,
  parsePatternTokens,
  type Random,
} from './guesses.ts';
import {
  cardsPlan,
  directionPlan,
  type HiloPlan,
  type OpenedGoal,
  openedPlan,
  patternPlan,
} from './plans.ts';

/** One of the ways to play. Its fields are visible while it is chosen. */
export interface Way {
  readonly id: string;
  readonly caption: string;
  readonly help?: string;
  readonly fields: readonly HTMLElement[];
  readonly settings: Readonly<Record<string, Setting>>;
  /** The parts of the start card that the player chooses. The way itself sets the others. */
  readonly asks: readonly (keyof PlayingCard)[];
  /** Whether this way has a goal of its own instead of a cash-out multiplier. */
  readonly isGoal?: boolean;
  /** Returns the plan, or a text that says what is wrong with the fields. */
  plan(startCard: PlayingCard): HiloPlan | string;
}

export function patternWay(random: Random): Way {
  const pattern = textInput('hiloPattern', 'Guess pattern', '5,5,4,5,5');
  return {
    id: 'hiloUsePattern',
    caption: 'Guess Pattern',
    help: PATTERN_HELP,
    fields: [pattern],
    settings: { pattern: textSetting(pattern) },
    asks: ['rank', 'suit'],
    plan(startCard) {
      const tokens = parsePatternTokens(pattern.value);
      if (!tokens) return 'Enter numbers from 0 to 7, with commas between them.';
      return tokens.length > 0 ? patternPlan(tokens, startCard, random) : 'The pattern has no guess in it.';
    },
  };
}

export function cardsWay(): Way {
  const cards = textInput('hiloPatternCards', 'Ranks of the cards, in order', '');
  cards.placeholder = 'A, 10, K';
  return {
    id: 'hiloUsePatternCards',
    caption: 'Pattern Cards',
    fields: [cards],
    settings: { patternCards: textSetting(cards) },
    asks: ['suit'],
    plan(startCard) {
      const ranks = parsePatternCards(cards.value);
      return ranks && ranks.length > 1
        ? cardsPlan(ranks, startCard)
        : 'Enter two ranks or more, with commas between them: A, 10, K.';
    },
  };
}

export function directionWay(): Way {
  const direction = selectInput('hiloGoalDirection', [
    ['higherEqual', 'Higher or same'],
    ['lowerEqual', 'Lower or same'],
  ]);
  const count = numberInput({ id: 'hiloGoalCount', value: 3, min: 1, max: 99, step: 1 });
  const maxCards = numberInput({ id: 'hiloGoalMaxCards', value: 5, min: 2, max: 100, step: 1 });
  const consecutive = checkBox('hiloGoalConsecutive', 'Only guesses in this direction');
  return {
    id: 'hiloUseDirectionGoal',
    caption: 'Right guesses in one direction',
    fields: [
      element(
        'div',
        { id: 'hiloGoalFields', class: 'hilo-fields' },
        field('Direction', direction),
        field('Right guesses', count),
        field('Cards at most', maxCards),
        consecutive.row,
      ),
    ],
    settings: {
      direction: textSetting(direction),
      rightGuesses: numberSetting(count),
      maxCards: numberSetting(maxCards),
      onlyDirection: checkSetting(consecutive.input),
    },
    asks: [],
    isGoal: true,
    plan(startCard) {
      const [wanted, most] = [wholeNumber(count), wholeNumber(maxCards)];
      if (!wanted || !most) return 'Enter 1 to 99 right guesses and 2 to 100 cards.';
      if (most <= wanted) return `The start card counts too, so this goal needs ${wanted + 1} cards or more.`;
      const isConsecutive = consecutive.input.checked;
      return directionPlan(
        { direction: direction.value as Direction, count: wanted, maxCards: most, isConsecutive },
        startCard,
      );
    },
  };
}

export function openedWay(random: Random): Way {
  const mode = selectInput('hiloOpenedMode', [
    ['atLeast', 'At least'],
    ['exact', 'Exactly'],
  ]);
  const count = numberInput({ id: 'hiloOpenedTarget', value: 3, min: 2, max: 100, step: 1 });
  const color = selectInput('hiloOpenedColor', [
    ['', 'Any color'],
    ['red', 'All red'],
    ['black', 'All black'],
  ]);
  return {
    id: 'hiloUseOpenedGoal',
    caption: 'Opened cards',
    fields: [
      element(
        'div',
        { id: 'hiloOpenedFields', class: 'hilo-fields' },
        field('Open', mode),
        field('Cards', count),
        field('Color', color),
      ),
    ],
    settings: {
      openedMode: textSetting(mode),
      openedCards: numberSetting(count),
      openedColor: textSetting(color),
    },
    get asks() {
      // If all cards must have one colour, the suit of the start card follows from it.
      return color.value ? (['rank'] as const) : (['rank', 'suit'] as const);
    },
    isGoal: true,
    plan({ rank, suit }) {
      const wanted = wholeNumber(count);
      if (!wanted) return 'Enter 2 to 100 cards.';
      const goal = { mode: mode.value, count: wanted, color: color.value } as OpenedGoal;
      return openedPlan(goal, { rank, suit: suitIn(goal.color, suit) }, random);
    },
  };
}

/** Returns a suit of the right colour, because the start card counts too. */
function suitIn(color: OpenedGoal['color'], suit: Suit): Suit {
  if (color === '' || isRed({ suit }) === (color === 'red')) return suit;
  return color === 'red' ? 'H' : 'S';
}

function textInput(id: string, label: string, value: string): HTMLInputElement {
  return element('input', {
    id,
    type: 'text',
    class: 'input',
    value,
    'aria-label': label,
    spellcheck: 'false',
  });
}

/** Null: the field is empty or its text is not valid. */
function wholeNumber(input: HTMLInputElement): number | null {
  return input.value && input.validity.valid ? Number(input.value) : null;
}
