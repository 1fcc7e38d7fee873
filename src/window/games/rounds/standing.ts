import { createSiteButton } from '../../casino/open-site.ts';
import { element, setText } from '../../dom.ts';
import type { Desk, DisplayUnit } from '../kit/desk.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Betting, Standing } from './betting.ts';
import type { RoundFeed } from './feed.ts';
import type { Slot } from './flight.ts';

export interface StandingNote {
  readonly element: HTMLElement;
  setRunning(isRunning: boolean): void;
  /** The last bets were given up, and nobody knows how they stand. Null: that no longer matters. */
  doubt(settled: (() => void) | null): void;
}

export interface StandingOptions {
  readonly id: string;
  readonly feed: RoundFeed;
  readonly betting: Betting;
  readonly desk: Pick<Desk, 'unit' | 'params'>;
  /** Tells the player what to do before a run. */
  readonly advice: string;
  /** Stands before the target multiplier of a bet. */
  readonly aim: string;
}

type Said = readonly [
  tone: 'rest' | 'wait' | 'in' | 'win' | 'loss' | 'tie' | 'doubt',
  text: string,
  /** The player must do something on the casino's site. */
  needsPlayer?: boolean,
];

/** Shows in one line whether the player has a bet in this round, in the next one or in none. */
export function createStandingNote({ id, feed, betting, desk, advice, aim }: StandingOptions): StandingNote {
  const { unit, params } = desk;
  const words = element('span');
  const site = createSiteButton(params.apiUrl);
  const note = element('div', { id, class: 'round-standing' }, words, site);
  let isRunning = false;
  let isInDoubt = false;

  const say = (standing: Standing): Said => {
    const { slots } = betting;
    const isOne = slots.length === 1;
    const bets = isOne ? 'Your bet is' : `Your ${slots.length} bets are`;
    const targets = isOne ? `, ${aim} ${formatTimes(slots[0]!.cashoutAt)}` : '';
    switch (standing) {
      case 'sending':
        return ['wait', `${bets} on the way`];
      case 'in doubt':
        if (slots.every(({ bet }) => bet))
          return ['doubt', `Nobody knows yet how ${isOne ? 'your bet has' : 'all your bets have'} ended`];
        return ['doubt', `Nobody knows yet whether ${isOne ? 'your bet was' : 'all your bets were'} placed`];
      case 'in the round':
        return ['in', `${bets} in this round${targets}`];
      case 'in the next round':
        return ['in', `${bets} in the next round${targets}`];
      case 'after the round':
        return ['wait', `Waiting for the result of your ${isOne ? 'bet' : `${slots.length} bets`}`];
      case 'elsewhere':
        return ['wait', 'You have an open bet from another window'];
      case 'out':
        if (feed.trouble) return ['doubt', feed.trouble, feed.needsPlayer];
        if (slots.some(({ bet }) => bet?.gameId === feed.round?.id)) return tellEnd(slots, unit);
    }
    if (!isRunning) return ['rest', advice];
    const missing = feed.isLive ? '' : ' The casino’s live feed is not there yet.';
    return ['wait', `Waiting for the next betting window.${missing}`];
  };
  const show = () => {
    const standing = isInDoubt ? 'in doubt' : betting.standing;
    const [tone, text, needsPlayer = false] = say(standing);
    note.dataset.tone = tone;
    // A screen reader would otherwise read this line aloud in every round.
    note.ariaLive = tone === 'doubt' ? 'polite' : 'off';
    note.dataset.pending = String(standing !== 'out');
    setText(words, text);
    site.hidden = !needsPlayer;
  };
  betting.changed.listen(show);
  show();

  return {
    element: note,
    setRunning(isOn) {
      isRunning = isOn;
      show();
    },
    doubt(settled) {
      isInDoubt = settled !== null;
      show();
    },
  };
}

function tellEnd(slots: readonly Slot[], unit: DisplayUnit): Said {
  const over = slots.flatMap(({ bet }) => bet ?? []);
  const profit = over.reduce((sum, { payout, amount }) => sum + payout - amount, 0);
  const shown = unit.toDisplay(profit, over[0]!.currency);
  const money = shown === null ? '' : ` ${unit.formatProfit(shown)}`;
  const tone = Math.abs(profit) < 1e-10 ? 'tie' : profit > 0 ? 'win' : 'loss';
  if (over.length > 1) {
    const paid = over.filter(({ payout }) => payout > 0).length;
    return [tone, `${paid} of ${over.length} bets paid.${money}`];
  }
  const { payout, payoutMultiplier } = over[0]!;
  return [tone, payout > 0 ? `Cashed out at ${formatTimes(payoutMultiplier)}.${money}` : `Busted.${money}`];
}
