import { clamp } from '../../common/clamp.ts';
import { element } from '../dom.ts';
import type { FeedRow } from './bet-row.ts';

/** Equal steps for 1.001, 1.01, 1.1, 2, 11 and 101: what lies above 1 is what can be won. */
const TICKS = [1.001, 1.01, 1.1, 2, 11, 101];

/** Where odds stand on the scale, from 0 to 100. */
function placeOf(odds: number): number {
  const place = (Math.log10(odds - 1) + 3) * (100 / (TICKS.length - 1));
  return clamp(place, 0, 100);
}

/**
 * The feed as it falls: each bet a drop at its odds, the newest on top. The band is the player's range; what he
 * would copy, or has copied, stands out.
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
