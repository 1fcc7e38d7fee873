import { clamp } from '../../common/clamp.ts';
import { element } from '../dom.ts';
import type { FeedRow } from './bet-row.ts';

/** These odds have equal distances: the scale is logarithmic in the possible profit (the odds minus 1). */
const TICKS = [1.001, 1.01, 1.1, 2, 11, 101];

/** Returns the position of odds on the scale, from 0 to 100. */
function placeOf(odds: number): number {
  const place = (Math.log10(odds - 1) + 3) * (100 / (TICKS.length - 1));
  return clamp(place, 0, 100);
}

/**
 * Shows each bet of the feed as a drop at its odds, with the newest on top. The band is the player's range.
 * Bets that match the rules or were copied stand out.
 */
export function createOddsScale() {
  const band = element('div', { class: 'sports-band' });
  const rain = element('div', { class: 'sports-rain', 'aria-hidden': 'true' }, band);
  const drops = new Map<string, HTMLElement>();
  const ticks = TICKS.map((odds) => {
    const tick = element('span', {}, String(odds));
    tick.style.left = `${placeOf(odds)}%`;
    return tick;
  });

  return {
    element: element(
      'div',
      { class: 'sports-scale' },
      rain,
      element('div', { class: 'sports-ticks number', 'aria-hidden': 'true' }, ...ticks),
    ),
    setRange({ minOdds, maxOdds }: { readonly minOdds: number; readonly maxOdds: number }) {
      if (!(minOdds > 1 && maxOdds >= minOdds)) return;
      band.style.left = `${placeOf(minOdds)}%`;
      band.style.right = `${100 - placeOf(maxOdds)}%`;
    },
    show(bets: readonly FeedRow[]) {
      const gone = new Set(drops.keys());
      for (const [age, bet] of bets.entries()) {
        const key = bet.iid || bet.id;
        gone.delete(key);
        let drop = drops.get(key);
        if (!drop) {
          drop = element('i');
          drop.style.left = `${placeOf(bet.odds)}%`;
          drops.set(key, drop);
          rain.append(drop);
        }
        drop.dataset.standing = bet.standing;
        drop.style.setProperty('--age', String(age / Math.max(1, bets.length - 1)));
      }
      for (const key of gone) {
        drops.get(key)?.remove();
        drops.delete(key);
      }
    },
  };
}
