import { accountOf } from '../../../common/session.ts';
import { readFailure } from '../../casino/answer.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { cardText, isRed, type PlayingCard } from '../kit/cards/card.ts';
import { checkBox, heldControls } from '../kit/controls/fields.ts';
import { checkSetting } from '../kit/driver.ts';
import type { Hand, Step } from '../kit/loops/hand-game.ts';
import { handGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { CATEGORIES, evaluateHand, type HandEvaluation } from './hand.ts';
import { createHandShelf } from './hand-record.ts';
import { videoPokerStrategy } from './planner.ts';
import { createPlanner } from './planner-client.ts';
import { readDeal, readDraw, type VideoPokerHand } from './round.ts';
import { cardsAt, describeDeal, drawing, heldPlaces, holding } from './script.ts';
import { createVideoPokerStage } from './stage.ts';
import { matchesTarget, type VideoPokerTarget } from './target.ts';
import { checkTarget } from './target-check.ts';
import { createTargetControls } from './target-controls.ts';
import { FAILURES, HAND_FINISHED, NO_PAIR } from './texts.ts';

interface Choices {
  readonly target: VideoPokerTarget;
  readonly stopsAtTarget: boolean;
}

interface VideoPokerResult extends Outcome {
  readonly hand: VideoPokerHand;
  readonly final: readonly PlayingCard[];
  readonly heldIndices: readonly number[];
  readonly evaluation: HandEvaluation;
  readonly isTargetHit: boolean;
}

const EVERY_PLACE = [0, 1, 2, 3, 4];
/** Scripts choose their cards without a target. So they also play if the player's target is not valid. */
const SCRIPT_TARGET: VideoPokerTarget = { category: 'fullHouse' };

globalThis.VornVideoPokerStrategy = videoPokerStrategy;

export const game = handGame<Choices, VideoPokerHand, VideoPokerResult>({
  id: 'videopoker',
  columns: ['BetId', 'Dealt', 'Held', 'Final hand', 'Hand', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'vp-results-grid',
  amount: { id: 'vpAmount' },
  advice: 'Check Bet Amount.',
  unconfirmed: FAILURES.unconfirmed,
  neverResumes: true,

  build(screen, desk) {
    const { params, unit, clock } = desk;
    const shelf = createHandShelf(`vornVideoPokerHand:${accountOf(params) || 'account'}`, localStorage);
    const planner = createPlanner(() => new Worker('/planner.worker.js', { type: 'module' }), clock);
    desk.unloading.listen(planner.end);

    const stage = createVideoPokerStage();
    const controls = createTargetControls();
    const check = checkTarget(controls, planner);
    const stopTarget = checkBox('vpStopTarget', 'Stop on target hand', true);
    const held = heldControls(...controls.rows);
    const finished = element('button', { class: 'button', type: 'button', hidden: true }, HAND_FINISHED);
    screen.stage.classList.add('vp-stage');
    screen.stage.append(stage.element);
    screen.addControl(held);
    screen.addStopRule(stopTarget.row);
    // This button disappears after a click. If it were directly above Start, Start would move into its place,
    // and a second click would bet.
    stopTarget.row.before(finished);
    stage.picked.listen(controls.choose);
    const showTarget = () => {
      stage.mark(controls.category);
      screen.summary.textContent = `Target: ${CATEGORIES[controls.category].label}`;
    };
    controls.changed.listen(showTarget);
    showTarget();

    /** The positions of the cards to keep in the open hand. Null: not decided yet. */
    let heldIndices: readonly number[] | null = null;
    /** Whether the planner has failed. Then the open hand keeps all its cards, and no other hand begins. */
    let hasPlanFailed = false;
    let isOpen = false;
    let isRunning = false;

    const showLocks = () => {
      const isLocked = isRunning || isOpen;
      for (const control of [held, stopTarget.input, screen.amount.input]) control.disabled = isLocked;
      stage.lock(isLocked);
    };

    const close = () => {
      isOpen = false;
      heldIndices = null;
      shelf.write(null);
    };
    /** Returns the cards that an earlier window wanted to keep in this hand. */
    const noted = ({ id }: VideoPokerHand) => {
      const record = shelf.read();
      return record !== null && record !== 'unknown' && record.id === id ? record.heldIndices : null;
    };
    const plan = async (hand: Hand<Choices, VideoPokerHand>) => {
      try {
        const choice = await planner.ask('bestHold', hand.state.initial, hand.choices.target);
        return choice.heldIndices;
      } catch (error) {
        console.error('[VORN VideoPoker]', error);
        hasPlanFailed = true;
        return EVERY_PLACE;
      }
    };
    const draw = (hand: Hand<Choices, VideoPokerHand>, places: readonly number[]): Step => {
      const { id, choices, stake, state } = hand;
      const { initial } = state;
      heldIndices = places;
      screen.drawSoon(() => stage.deal(initial, places));
      shelf.write({ phase: 'next', id, stake, target: choices.target, initial, heldIndices });
      return drawing(hand, places);
    };

    return {
      settings: { ...controls.settings, stopTarget: checkSetting(stopTarget.input) },
      mayStart() {
        hasPlanFailed = false;
        return true;
      },
      isOpen: () => !check.now.isPending,
      choices() {
        const target = check.now.target ?? (desk.code.isActive() ? SCRIPT_TARGET : null);
        return hasPlanFailed || !target ? null : { target, stopsAtTarget: stopTarget.input.checked };
      },
      whyNot: () => (hasPlanFailed ? FAILURES.allKept : check.now.why),
      request: (_, { amount, currency }) => ({ currency, amount }),

      async exchange(_, step, send) {
        if (!step) {
          isOpen = true;
          shelf.write({ phase: 'deal' });
        }
        try {
          return await send();
        } catch (error) {
          if (!step && readFailure(error).fate !== 'uncertain') close();
          throw error;
        }
      },
      follow(bet, { choices, stake }, before, step) {
        const hand = before ? readDraw(bet, before, cardsAt(before, heldIndices ?? [])) : readDeal(bet);
        if (!hand || step) return hand;
        const { id, initial } = hand;
        shelf.write({ phase: 'planning', id, stake, target: choices.target, initial, heldIndices: null });
        return hand;
      },
      async decide(hand) {
        const chosen = heldIndices ?? noted(hand.state);
        // If a script makes no choice, the hand keeps all its cards.
        return draw(hand, chosen ?? (desk.code.isActive() ? EVERY_PLACE : await plan(hand)));
      },
      // Every attempt keeps the same cards, because the casino may already have drawn.
      refused: ({ why }) => `${FAILURES.drawRejected} ${why}`,
      settle(basics, { state, choices }) {
        const { final } = state;
        if (!final) return null;
        const held = heldIndices ?? [];
        close();
        return {
          ...basics,
          hand: state,
          final,
          heldIndices: held,
          evaluation: evaluateHand(final),
          isTargetHit: matchesTarget(final, choices.target),
          // Jacks or better returns the stake and counts as a win.
          side: basics.multiplier >= 1 ? 'win' : 'loss',
        };
      },

      row({ hand, final, heldIndices, evaluation, multiplier, amount, payout, currency }) {
        const held = cardsAt(hand, heldIndices);
        return [
          miniCards(hand.initial, held),
          held.map(cardText).join(' ') || '—',
          miniCards(final, held),
          describeHand(evaluation),
          formatTimes(multiplier),
          unit.formatMoneyCell(amount, currency),
          unit.formatMoneyCell(payout, currency),
        ];
      },
      localRule: ({ isTargetHit }, { stopsAtTarget }) => ({ enabled: stopsAtTarget, matched: isTargetHit }),
      show(hand) {
        isOpen = hand?.final === null;
        if (!hand) close();
        if (!hand?.final) stage.deal(hand?.initial ?? null, []);
        showLocks();
      },
      draw: ({ final, multiplier, evaluation }) => stage.draw(final, multiplier, describeHand(evaluation)),
      running(isOn) {
        isRunning = isOn;
        showLocks();
      },

      leftOpen() {
        const left = shelf.read();
        if (left === null || left === 'unknown') return left;
        const { id, stake, target, initial } = left;
        return {
          id,
          stake,
          choices: { target, stopsAtTarget: false },
          state: { id, initial, final: null },
        };
      },
      doubt(settled) {
        finished.hidden = !settled;
        finished.onclick = settled;
      },

      script: {
        describe: ({ state }) => describeDeal(state),
        action: () => holding(heldIndices ?? EVERY_PLACE),
        step(decision, hand) {
          const places = heldPlaces(decision);
          return places && draw(hand, places);
        },
      },
    };
  },
});

function describeHand({ category, rank, tripleRank, pairRanks }: HandEvaluation): string {
  if (category === 'none') return NO_PAIR;
  const { label } = CATEGORIES[category];
  if (category === 'fullHouse') return `${label} · ${tripleRank} / ${pairRanks[0]}`;
  if (category === 'twoPair') return `${label} · ${pairRanks.join(' / ')}`;
  return rank ? `${label} · ${rank}` : label;
}

function miniCards(cards: readonly PlayingCard[], held: readonly PlayingCard[]): HTMLElement {
  const minis = cards.map((card) => {
    const isHeld = held.includes(card) || held.some((one) => cardText(one) === cardText(card));
    const look = `vp-mini${isRed(card) ? ' red' : ''}${isHeld ? ' held' : ''}`;
    return element('span', { class: look, 'data-held': isHeld ? '1' : '0' }, cardText(card));
  });
  return element('span', { class: 'vp-minis' }, ...minis);
}
