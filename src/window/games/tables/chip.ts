import { clamp } from '../../../common/clamp.ts';
import { element } from '../../dom.ts';
import { usdText } from './usd.ts';

const compact = new Intl.NumberFormat('en', { notation: 'compact', maximumSignificantDigits: 3 });

/** Draws a chip with a short text on it, for example "2.5K" or ".00011". */
export function drawChip(usd: number): HTMLElement {
  const text = compact.format(usd).replace(/^0\./, '.');
  const chip = element('span', { class: 'casino-chip number', 'aria-hidden': 'true' }, text);
  chip.style.setProperty('--letters', String(Math.max(3, text.length)));
  // The colour goes from gold for the smallest chips to red for the largest.
  const step = clamp(Math.log10(usd) + 4, 0, 10);
  chip.style.setProperty('--chip', `hsl(${Math.round(47 - 4.5 * step)} 95% ${Math.round(60 - step / 2)}%)`);
  return chip;
}

/** Shows how much lies on a place of the table. */
export function layChips(place: HTMLElement, name: string, usd: number): void {
  if (place.dataset.usd === String(usd)) return;
  place.querySelector('.casino-chip')?.remove();
  if (usd > 0) place.append(drawChip(usd));
  place.dataset.usd = String(usd);
  place.classList.toggle('has-chip', usd > 0);
  place.setAttribute('aria-pressed', String(usd > 0));
  place.setAttribute('aria-label', usd > 0 ? `${name}, ${usdText(usd)} USD placed` : `${name}, no chip`);
  place.title = usd > 0 ? `${name}: ${usdText(usd)} USD` : name;
}
