import { clamp } from '../../../common/clamp.ts';
import { element } from '../../dom.ts';
import { USD_PLACES, usdText } from './usd.ts';

const compact = new Intl.NumberFormat('en', { notation: 'compact', maximumFractionDigits: USD_PLACES });

/** Draws a chip to choose, with a short text on it, for example "10K" or ".00011". */
export function drawChip(usd: number): HTMLElement {
  return createChip(usd, compact.format(usd).replace(/^0\./, '.'));
}

function createChip(usd: number, text: string): HTMLElement {
  // A narrow roulette table hides the beginning, to have room for the rest: "$0.001" becomes ".001".
  const end = text.replace(/^\$(0(?=\.))?(?=.)/, '');
  const beginning = element('span', {}, text.slice(0, -end.length));
  const chip = element('span', { class: 'casino-chip number', 'aria-hidden': 'true' }, beginning, end);
  chip.style.setProperty('--letters', String(Math.max(3, text.length)));
  // The colour goes from gold for the smallest chips to red for the largest.
  const step = clamp(Math.log10(usd) + 4, 0, 10);
  chip.style.setProperty('--chip', `hsl(${Math.round(47 - 4.5 * step)} 95% ${Math.round(60 - step / 2)}%)`);
  return chip;
}

/** Shows how much lies on a place of the table. `text` stands on the chip. */
export function layChips(place: HTMLElement, name: string, usd: number, text = usdText(usd)): void {
  if (place.dataset.usd === String(usd)) return;
  place.querySelector('.casino-chip')?.remove();
  if (usd > 0) place.append(createChip(usd, text));
  place.dataset.usd = String(usd);
  place.classList.toggle('has-chip', usd > 0);
  place.setAttribute('aria-pressed', String(usd > 0));
  place.setAttribute('aria-label', usd > 0 ? `${name}, ${usdText(usd)} USD placed` : `${name}, no chip`);
  place.title = usd > 0 ? `${name}: ${usdText(usd)} USD` : name;
}
