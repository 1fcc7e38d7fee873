import { asSentence } from '../../common/errors.ts';
import type { GameParams } from '../../common/session.ts';
import { type ErrorTone, toneOf } from '../casino/answer.ts';
import { postToChat } from '../casino/chat.ts';
import { CHAT_ROOMS, DEFAULT_ROOM } from '../casino/chat-rooms.ts';
import { element } from '../dom.ts';
import { followTyping, refuse, typedText } from '../typing.ts';
import { type BetIdEvaluation, evaluateBetId, isPublicLabel, isUsable, type RhSettings } from './rh-rules.ts';

/** Tells the player what became of a post to the chat. */
type Tell = (text: string, tone?: ErrorTone) => void;

export interface RhPanel {
  evaluateBetId(label: string): BetIdEvaluation;
  /** Called when a bet is a hit. Posts its public number to the chat, now or as soon as it is known. */
  postOnHit(label: string, row: HTMLElement | null, tell?: Tell): void;
  /** Called when a row has got its public number. Posts the number if `postOnHit` is waiting for it. */
  flushPendingPost(label: string, row: HTMLElement | null, tell?: Tell): void;
  setLastBetId(label: string): void;
  isPostEnabled(): boolean;
  /** The rules in the card. `write` changes the card's controls. */
  readonly rules: { read(): RhSettings; write(rules: RhSettings): void };
}

export interface RhPanelOptions {
  readonly container?: HTMLElement;
  readonly accessToken?: string;
  readonly apiOrigin?: string;
  /** The game frame keeps these values up to date. */
  readonly params: Readonly<Partial<GameParams>>;
}

/** Creates the card "Mode RH": stop rules about public numbers, and the chat room for the number of a hit. */
export function createRhPanel(options: RhPanelOptions): RhPanel {
  const { container = document.body, params } = options;
  const controls = createControls();
  container.append(controls.card);

  async function sendBetIdToChat(label: string, tell: Tell = () => {}): Promise<void> {
    const { accessToken = params.accessToken, apiOrigin } = options;
    const apiUrl = params.apiUrl || (apiOrigin && `${apiOrigin}/_api/graphql`);
    const { value: id, selectedOptions } = controls.room;
    const chat = `the ${selectedOptions[0]?.label} chat`;
    const answer = await postToChat({ ...params, accessToken, apiUrl }, id, label, {
      isPatient: true,
    });
    const { fate, why } = answer;
    if (fate === 'answered') tell(`${label} was posted to ${chat}.`);
    else if (fate === 'uncertain') tell(`Nobody knows whether ${label} was posted to ${chat}.`, 'error');
    else tell(`${label} was not posted to ${chat}. ${asSentence(why)}`, toneOf(answer));
  }

  return {
    evaluateBetId: (label) => evaluateBetId(controls.settings(), label),
    isPostEnabled: () => controls.post.checked,
    rules: { read: controls.settings, write: controls.write },
    setLastBetId(label) {
      controls.lastBetId.textContent = isPublicLabel(label) ? label : '--';
    },
    postOnHit(label, row, tell) {
      if (!controls.post.checked) return;
      // Our games pass the label that the row shows. In the console of the page, only the row may be known.
      const shown = row?.querySelector('[data-cell="betid"]')?.textContent ?? '';
      const known = [label, shown].find(isPublicLabel);
      if (known) void sendBetIdToChat(known, tell);
      else if (row) row.dataset.postPending = '1';
    },
    flushPendingPost(label, row, tell) {
      if (!controls.post.checked || row?.dataset.postPending !== '1' || !isPublicLabel(label)) return;
      delete row.dataset.postPending;
      void sendBetIdToChat(label, tell);
    },
  };
}

const ENDS_HELP =
  'Stop the session when the bet ID ends with one of the values. Separate with commas (e.g. 1, 2, 3).';
const RANGES_HELP =
  'Inclusive final-digit ranges. Keep both bounds the same length (e.g. 300-350, 600-620). This filter also requires any other enabled RH conditions.';

const BOTH_RULES = 'If a stop rule of the game is on too, a bet must meet both.';
const NEVER = 'No bet ID can meet this rule, so it never stops the run.';

function createControls() {
  const box = (id: string, caption: string) => {
    const input = element('input', { type: 'checkbox', id });
    return { input, label: element('label', { class: 'rh-checkbox' }, input, element('span', {}, caption)) };
  };
  const textRule = (
    id: string,
    caption: string,
    kind: keyof typeof isUsable,
    { placeholder = '', help = '' } = {},
  ) => {
    const check = box(`${id}Check`, caption);
    const text = element('input', {
      type: 'text',
      id: `${id}Input`,
      class: 'rh-input input',
      placeholder,
      'aria-label': caption,
    });
    followTyping(text);
    const marker = element(
      'span',
      { class: 'rh-help', 'data-tooltip': help, tabindex: 0, 'aria-label': help },
      '?',
    );
    const head = element('div', { class: 'rh-rule' }, check.label, ...(help ? [marker] : []));
    return {
      check: check.input,
      text,
      row: element('div', { class: 'rh-row' }, head, text),
      judge: () => refuse(text, check.input.checked && !isUsable[kind](typedText(text)) ? NEVER : ''),
    };
  };
  const radio = (value: string, caption: string) => {
    const input = element('input', { type: 'radio', name: 'rhParity', value, checked: value === 'even' });
    return { input, label: element('label', { class: 'rh-radio' }, input, caption) };
  };

  const enabled = element('input', { type: 'checkbox', id: 'rhEnabled', 'aria-label': 'Mode RH' });
  const lastBetId = element('span', { id: 'rhLastBetId', class: 'number' }, '--');
  const contains = textRule('rhContains', 'Stop if bet ID contains', 'digits');
  const last3 = textRule('rhLast3', 'Stop if the last 3 digits contain', 'last3');
  const ends = textRule('rhEnds', 'Stop if bet ID ends with', 'digits', {
    placeholder: '1, 2, 3',
    help: ENDS_HELP,
  });
  const ranges = textRule('rhEndsRanges', 'Stop if final digits are in', 'ranges', {
    placeholder: '300-350, 600-620',
    help: RANGES_HELP,
  });
  const parity = box('rhParityCheck', 'Stop if bet ID is');
  const odd = radio('odd', 'Odd');
  const even = radio('even', 'Even');
  const chat = box('rhChatCheck', 'Post bet ID on a hit');
  const room = element(
    'select',
    { id: 'rhChatSelect', class: 'rh-select select', 'aria-label': 'Chat room' },
    ...CHAT_ROOMS.map(({ id, label }) =>
      element('option', { value: id, disabled: !id, selected: id === DEFAULT_ROOM?.id }, label),
    ),
  );

  const body = element(
    'div',
    { class: 'rh-body is-hidden' },
    element('div', { class: 'rh-last-id' }, element('span', { class: 'muted' }, 'Last bet ID'), lastBetId),
    contains.row,
    last3.row,
    ends.row,
    ranges.row,
    element('div', { class: 'rh-row inline' }, parity.label, odd.label, even.label),
    element('p', { class: 'rh-both' }, BOTH_RULES),
    element('div', { class: 'rh-row inline' }, chat.label, room),
  );
  const card = element(
    'section',
    { class: 'originals-card rh-panel' },
    element(
      'div',
      { class: 'rh-header' },
      element('h2', { class: 'rh-title' }, 'Mode RH'),
      element('label', { class: 'rh-switch' }, enabled, element('span', { class: 'rh-slider' })),
    ),
    body,
  );

  const showBody = () => body.classList.toggle('is-hidden', !enabled.checked);
  enabled.addEventListener('input', showBody);
  enabled.addEventListener('change', showBody);
  // The player can select only one of these rules, and the ranges besides. A challenge may select several.
  const group = [contains.check, last3.check, ends.check, parity.input];
  for (const ticked of group) {
    ticked.addEventListener('click', () => {
      for (const other of group) if (ticked.checked && other !== ticked) other.checked = false;
    });
  }
  const judge = () => {
    for (const rule of [contains, last3, ends, ranges]) rule.judge();
  };
  body.addEventListener('change', judge);

  const settings = (): RhSettings => ({
    enabled: enabled.checked,
    containsEnabled: contains.check.checked,
    contains: typedText(contains.text),
    last3Enabled: last3.check.checked,
    last3: typedText(last3.text),
    endsEnabled: ends.check.checked,
    ends: typedText(ends.text),
    endsRangesEnabled: ranges.check.checked,
    endsRanges: typedText(ranges.text),
    parityEnabled: parity.input.checked,
    parity: odd.input.checked ? 'odd' : 'even',
  });
  const write = (rules: RhSettings) => {
    const boxes: [HTMLInputElement, boolean][] = [
      [enabled, rules.enabled],
      [contains.check, rules.containsEnabled],
      [last3.check, rules.last3Enabled],
      [ends.check, rules.endsEnabled],
      [ranges.check, rules.endsRangesEnabled],
      [parity.input, rules.parityEnabled],
      [odd.input, rules.parity === 'odd'],
      [even.input, rules.parity === 'even'],
    ];
    for (const [box, isOn] of boxes) box.checked = isOn;
    contains.text.value = rules.contains;
    last3.text.value = rules.last3;
    ends.text.value = rules.ends;
    ranges.text.value = rules.endsRanges;
    judge();
    showBody();
  };
  return { card, settings, write, lastBetId, room, post: chat.input };
}
