import { type Fields, fieldsOf, recordsOf } from '../../../common/json.ts';
import { findBet } from '../../casino/answer.ts';
import type { Outcome } from '../kit/bet.ts';
import { createPayoutStop } from '../kit/controls/payout-stop.ts';
import { intervalGame } from '../kit/loops/mount.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createCabinet } from './cabinet.ts';
import { createChains, isSamuraiBetOpen } from './chains.ts';
import { createNaming, type Picture, REELS, ROWS } from './picture.ts';

interface SamuraiResult extends Outcome {
  readonly scatters: number;
  readonly freeSpins: number;
  readonly bonusSpins: number;
  /** The bet has free spins left, so its payout is not final. */
  readonly isOpen: boolean;
  /** Null: the answer has no picture that fits these reels. */
  readonly view: View | null;
}

type View = readonly (readonly unknown[])[];

const UNFINISHED = 'Not all free spins of a bet could be played. Check that bet on the casino’s site.';
const LEFT_OVER =
  'You still have free spins in this game. Play them on the casino’s site, unless another window is playing them.';

const SHOWN: Picture = [
  ['fan', 'sword', 'coin'],
  ['lantern', 'mask', 'blossom'],
  ['coin', 'helmet', 'lantern'],
  ['blossom', 'mask', 'fan'],
  ['sword', 'fan', 'coin'],
];

export const game = intervalGame<object, SamuraiResult>({
  id: 'samurai',
  columns: ['BetId', 'Scatter', 'Free Spins', 'Bonus', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'samurai-results-grid',

  build(screen, { unit, send, clock, openBets }) {
    const stop = createPayoutStop('samuraiStopPayout');
    const cabinet = createCabinet('samurai', SHOWN, 'scatter');
    const nameOf = createNaming(['sword', 'fan', 'lantern', 'helmet', 'mask', 'blossom', 'coin']);
    screen.stage.classList.add('slot-stage');
    screen.stage.append(...cabinet.elements);
    screen.addStopRule(stop.row);

    const spin = (view: View | null) => {
      if (!view) return;
      cabinet.spin(view.map((reel) => reel.map((name) => (name === 'scatter' ? name : nameOf(name)))));
    };
    // A window that was closed during free spins leaves them at the casino. Without an answer, nobody knows.
    void openBets('samurai').then(
      ({ length }) => length > 0 && screen.runState() === 'idle' && screen.say(LEFT_OVER, 'error'),
      () => {},
    );

    let openChains = 0;
    const playChain = createChains({
      next: async (identifier) => findBet('samurai', await send('samurai', { identifier }, 'next')),
      clock,
      changed: (open, bet) =>
        screen.drawSoon(() => {
          openChains = open.length;
          if (bet) spin(lastView(bet));
          cabinet.countFreeSpins(
            open.length > 0 ? `Free spins of open bets: ${open.length}` : 'No open bets',
            open.map(({ spins, isWaiting }) => ({
              text: isWaiting ? '…' : String(spins),
              isLit: !isWaiting,
            })),
          );
        }),
    });

    return {
      settings: { stopPayout: stop.setting },
      choices: () => ({}),
      request: (_choices, { currency, amount, identifier }) => ({ currency, amount, identifier }),
      async finish(bet, { identifier }) {
        const initialScatterCount = countScatters(bet);
        if (!isSamuraiBetOpen(bet)) return { ...bet, initialScatterCount };
        return { ...(await playChain(bet, identifier)), initialScatterCount };
      },
      read(bet, basics) {
        const isOpen = isSamuraiBetOpen(bet);
        const count = (type: string) => roundsOf(bet).filter((round) => round.type === type).length;
        return {
          ...basics,
          scatters: Number(bet.initialScatterCount),
          freeSpins: count('special'),
          bonusSpins: count('bonus'),
          isOpen,
          warning: isOpen ? UNFINISHED : undefined,
          view: lastView(bet),
          side: basics.multiplier > 0 ? 'win' : 'loss',
        };
      },
      row: ({ scatters, freeSpins, bonusSpins, isOpen, multiplier, amount, payout, currency }) => [
        String(scatters),
        String(freeSpins),
        String(bonusSpins),
        isOpen ? { text: `${formatTimes(multiplier)}, open`, class: 'slot-open' } : formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ multiplier }) => stop.judge(multiplier),
      draw({ multiplier, view, freeSpins, bonusSpins }) {
        cabinet.pay(multiplier);
        const spins = freeSpins + bonusSpins;
        // The free spins were already shown one by one.
        if (spins === 0) spin(view);
        else if (openChains === 0)
          cabinet.countFreeSpins(`Last free spins: ${spins}, total ${formatTimes(multiplier)}`, []);
      },
    };
  },
});

function roundsOf({ state }: Fields): readonly Fields[] {
  return recordsOf(fieldsOf(state).rounds);
}

function viewOf({ data }: Fields): View {
  const { view } = fieldsOf(data);
  return Array.isArray(view) ? view.filter(Array.isArray) : [];
}

function countScatters(bet: Fields): number {
  return roundsOf(bet)
    .flatMap(viewOf)
    .flat()
    .filter((symbol) => symbol === 'scatter').length;
}

/** Returns the reels of the last round. The casino may send them reel by reel or row by row. */
function lastView(bet: Fields): View | null {
  const lists = roundsOf(bet).slice(-1).flatMap(viewOf);
  const [first = []] = lists;
  const reels = lists.length < first.length ? first.map((_, i) => lists.map((row) => row[i])) : lists;
  const isShown = reels.length >= REELS && reels.every((reel) => reel.length >= ROWS);
  return isShown ? reels.slice(0, REELS).map((reel) => reel.slice(0, ROWS)) : null;
}
