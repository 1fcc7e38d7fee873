import { RANKS, SUITS } from '../../../common/choices.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { type PlayingCard, SUIT_NAMES } from '../kit/cards/card.ts';
import { checkBox, field, heldControls, numberInput, selectInput } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../kit/driver.ts';
import { readLeading } from '../kit/numbers.ts';
import type { Random } from './guesses.ts';
import type { HiloPlan } from './plans.ts';
import { cardsWay, directionWay, openedWay, patternWay, type Way } from './ways.ts';

export interface HiloControls {
  /** These controls must be disabled during a run. */
  readonly held: HTMLFieldSetElement;
  readonly cashoutRow: HTMLElement;
  readonly stopRow: HTMLElement;
  readonly settings: Readonly<Record<string, Setting>>;
  readonly changed: Signal<void>;
  /** Returns how the player wants to play, or a text that says what is wrong with the controls. */
  plan(): HiloPlan | string;
  /** Returns the multiplier at which a hand is cashed out. 0: there is none. */
  cashoutAt(): number;
  stopsOnTarget(): boolean;
}

export function createHiloControls(random: Random): HiloControls {
  const changed = new Emitter<void>();
  const rank = selectInput('hiloRank', RANKS);
  const suit = selectInput(
    'hiloSuit',
    SUITS.map((letter) => [letter, SUIT_NAMES[letter]]),
  );
  rank.value = '6';
  const startRows = { rank: field('Start Rank', rank), suit: field('Start Suit', suit) };
  const start = element('div', { class: 'hilo-start' }, startRows.rank, startRows.suit);

  const ways: Readonly<Record<string, Way>> = {
    pattern: patternWay(random),
    cards: cardsWay(),
    direction: directionWay(),
    opened: openedWay(random),
  };
  const entries = Object.entries(ways).map(([name, way]) => ({ name, way, ...createEntry(way) }));
  const chosen = () => entries.find(({ radio }) => radio.checked) ?? entries[0]!;

  const cashout = numberInput({ id: 'hiloCashout', min: 0, step: 0.01, isOptional: true });
  const cashoutRow = field('Cash out at this multiplier (0: off)', cashout);
  const stop = checkBox('hiloStopOnTarget', '', true);

  const show = () => {
    const { way } = chosen();
    for (const { radio, fields } of entries) fields.hidden = !radio.checked;
    startRows.rank.hidden = !way.asks.includes('rank');
    startRows.suit.hidden = !way.asks.includes('suit');
    start.hidden = way.asks.length === 0;
    cashoutRow.hidden = way.isGoal === true;
    stop.row.querySelector('span')!.textContent = way.isGoal ? 'Stop on goal' : 'Stop on cashout target hit';
    changed.emit();
  };
  const held = heldControls(
    element(
      'div',
      { class: 'hilo-ways', role: 'radiogroup', 'aria-label': 'How to play' },
      ...entries.flatMap(({ row, fields }) => [row, fields]),
    ),
    start,
  );
  held.addEventListener('change', show);
  entries[0]!.radio.checked = true;
  show();

  return {
    held,
    cashoutRow,
    stopRow: stop.row,
    changed,
    settings: {
      way: {
        read: () => chosen().name,
        write: (name) => entries.find((entry) => entry.name === name)?.radio.click(),
      },
      startRank: textSetting(rank),
      startSuit: textSetting(suit),
      ...Object.assign({}, ...entries.map(({ way }) => way.settings)),
      cashoutAt: numberSetting(cashout),
      stopOnTarget: checkSetting(stop.input),
    },
    plan: () => chosen().way.plan({ rank: rank.value, suit: suit.value } as PlayingCard),
    cashoutAt: () => (chosen().way.isGoal ? 0 : readLeading(typedText(cashout)) || 0),
    stopsOnTarget: () => stop.input.checked,
  };
}

function createEntry({ id, caption, help, fields }: Way) {
  const radio = element('input', { id, type: 'radio', name: 'hiloWay' });
  const row = element(
    'div',
    { class: 'hilo-way' },
    element('label', { class: 'dice-checkbox' }, radio, caption),
  );
  if (help) {
    const attributes = { class: 'rh-help', 'data-tooltip': help, tabindex: 0, 'aria-label': help };
    row.append(element('span', attributes, '?'));
  }
  return { radio, row, fields: element('div', {}, ...fields) };
}
