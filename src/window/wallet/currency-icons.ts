import { own } from '../../common/json.ts';
import { drawing, element } from '../dom.ts';

/** The icon of a currency. Its sign consists of lines, a filled shape or letters, in a field of 24 by 24. */
interface Coin {
  readonly colour: string;
  readonly line?: string;
  readonly shape?: string;
  readonly letters?: string;
}

const BITCOIN =
  'M9.3 7.5h3.9a2.25 2.25 0 0 1 0 4.5H9.3h4.6a2.25 2.25 0 0 1 0 4.5H9.3zM11 5.7v1.8M13.4 5.7v1.8M11 16.5v1.8M13.4 16.5v1.8';
const DOLLAR =
  'M15 9.3c-.4-1.2-1.5-1.8-3-1.8-1.7 0-2.9.8-2.9 2.2 0 3.1 5.9 1.5 5.9 4.6 0 1.4-1.3 2.2-3 2.2-1.6 0-2.8-.7-3.1-1.9M12 5.6v1.9M12 16.5v1.9';
const YEN = 'M8.3 6.8 12 12l3.7-5.2M12 12v5.6M8.9 12.4h6.2M8.9 14.9h6.2';

const COINS: Readonly<Record<string, Coin>> = {
  btc: { colour: '#f39a2d', line: BITCOIN },
  eth: { colour: '#6f7fe8', shape: 'M12 4.6l4.7 7.5L12 14.9l-4.7-2.8zM12 16.4l4.5-2.7L12 19.6l-4.5-5.9z' },
  usdt: {
    colour: '#26a17b',
    line: 'M7.6 7.6h8.8M12 7.6v9.8M12 9.9c-2.9 0-5 .7-5 1.6s2.1 1.7 5 1.7 5-.8 5-1.7-2.1-1.6-5-1.6',
  },
  usdc: {
    colour: '#3b7fe0',
    line: 'M14 10.1c-.3-.8-1-1.2-2-1.2-1.1 0-2 .5-2 1.5 0 2.1 4 1.1 4 3.2 0 1-.9 1.5-2 1.5-1 0-1.8-.5-2-1.3M12 7.6v1.3M12 15.1v1.3M9 5.9a6.8 6.8 0 0 0 0 12.2M15 5.9a6.8 6.8 0 0 1 0 12.2',
  },
  ltc: { colour: '#4f74b8', line: 'M11.9 6.6 9.5 17.2h6.2M8.1 13.3l5.9-2.5' },
  doge: { colour: '#c9a633', line: 'M9.3 7h2.9a5 5 0 0 1 0 10H9.3zM7.5 12h4.6' },
  bch: { colour: '#3fbf6b', line: BITCOIN },
  xrp: {
    colour: '#5b7488',
    line: 'M7.3 7.2c1.9 2.3 3 3.2 4.7 3.2s2.8-.9 4.7-3.2M7.3 16.8c1.9-2.3 3-3.2 4.7-3.2s2.8.9 4.7 3.2',
  },
  trx: {
    colour: '#e04b4b',
    line: 'M6.9 7.2l8.3 1.7 2.3 2.5-6.4 6.8zM6.9 7.2l5 4.6 5.6-.4M11.9 11.8l-.8 6.4',
  },
  eos: { colour: '#7d8fa6', line: 'M12 5.5l-3.6 5-1.2 6L12 18.5l4.8-2-1.2-6zM8.4 10.5 12 18.5l3.6-8' },
  bnb: {
    colour: '#e7b32a',
    shape:
      'M12 5.2l2.3 2.3L12 9.8 9.7 7.5zM12 14.2l2.3 2.3-2.3 2.3-2.3-2.3zM7.5 9.7 9.8 12l-2.3 2.3L5.2 12zM16.5 9.7l2.3 2.3-2.3 2.3-2.3-2.3zM12 10.3l1.7 1.7-1.7 1.7-1.7-1.7z',
  },
  sol: {
    colour: '#7d5cf0',
    shape: 'M8.7 7h8.6l-2 2.3H6.7zM6.7 10.9h8.6l2 2.3H8.7zM8.7 14.8h8.6l-2 2.3H6.7z',
  },
  pol: { colour: '#8757e5', line: 'M8.3 9.2l3.7-2.1 3.7 2.1v4.3L12 15.6l-3.7-2.1zM12 11.3v0' },
  matic: { colour: '#8757e5', line: 'M8.3 9.2l3.7-2.1 3.7 2.1v4.3L12 15.6l-3.7-2.1zM12 11.3v0' },
  link: { colour: '#3f62d9', line: 'M12 6.2l5 2.9v5.8l-5 2.9-5-2.9V9.1z' },
  dai: { colour: '#e9a93a', line: 'M8.9 7.2h2.7a4.8 4.8 0 0 1 0 9.6H8.9zM6.8 10.7h10.4M6.8 13.3h10.4' },
  ape: { colour: '#3a63e0', letters: 'A' },
  busd: { colour: '#d9a92b', line: DOLLAR },
  cro: { colour: '#35548c', letters: 'C' },
  sand: { colour: '#2f9fe0', letters: 'S' },
  shib: { colour: '#e8653a', letters: 'S' },
  uni: { colour: '#e0559a', letters: 'U' },
  trump: { colour: '#b98a2f', letters: 'T' },

  usd: { colour: '#2f9e62', line: DOLLAR },
  eur: { colour: '#3569c9', line: 'M15.7 8.4a4.7 4.7 0 1 0 0 7.2M6.8 10.9h6.2M6.8 13.2h5.6' },
  gbp: { colour: '#7a4fb5', line: 'M15 8.9a2.7 2.7 0 0 0-5.2 1c0 2.7 1 4.6-1.3 7.2h7M8.3 12.6h5.2' },
  jpy: { colour: '#c94a5a', line: YEN },
  cny: { colour: '#d1553f', line: YEN },
  inr: { colour: '#d98032', line: 'M8.4 7h7.2M8.4 9.9h7.2M8.4 7h2.4a2.9 2.9 0 0 1 0 5.8H8.4l5 4.9' },
  krw: { colour: '#3b6fb5', line: 'M7 7.4l2.4 9.2L12 7.4l2.6 9.2L17 7.4M6.3 11.5h11.4' },
  php: { colour: '#3f7fd0', line: 'M9.7 17.4V6.9h2.7a3 3 0 0 1 0 6H9.7M7.6 8.9h8.8M7.6 10.9h8.8' },
  brl: { colour: '#2b9a57', letters: 'R$' },
  cad: { colour: '#c9483f', letters: 'C$' },
  aud: { colour: '#2f7d9e', letters: 'A$' },
  mxn: { colour: '#2f8f6a', line: DOLLAR },
  ars: { colour: '#5a9fd6', line: DOLLAR },
  clp: { colour: '#4b6fc4', line: DOLLAR },
  idr: { colour: '#c25a4c', letters: 'Rp' },
  pen: { colour: '#c2455a', letters: 'S/' },
  dkk: { colour: '#b84a52', letters: 'kr' },
  pln: { colour: '#c4536b', letters: 'zł' },
  rub: { colour: '#4a78b8', letters: '₽' },
  try: { colour: '#c94f4f', letters: '₺' },
  ngn: { colour: '#3a9463', letters: '₦' },
  vnd: { colour: '#cf5a42', letters: '₫' },
};

/** Returns the icon of a currency, or its first letter if there is no icon. */
export function currencyIcon(code: string): Element {
  const coin = own(COINS, code.toLowerCase());
  if (!coin) return element('span', { class: 'balance-fallback-icon' }, code.charAt(0).toUpperCase() || '?');
  return drawing(
    'svg',
    { class: 'currency-icon', viewBox: '0 0 24 24', 'aria-hidden': 'true' },
    drawing('circle', { cx: 12, cy: 12, r: 12, fill: coin.colour }),
    drawing('path', { d: 'M0 12a12 12 0 0 1 24 0z', fill: '#fff', 'fill-opacity': 0.14 }),
    sign(coin),
  );
}

function sign({ line, shape, letters = '' }: Coin): Element {
  if (shape) return drawing('path', { d: shape, fill: '#fff' });
  if (line) {
    const pen = {
      stroke: '#fff',
      'stroke-width': 1.7,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
    };
    return drawing('path', { d: line, fill: 'none', ...pen });
  }
  const size = letters.length > 1 ? 10 : 13;
  const place = {
    x: 12,
    y: 12 + size * 0.36,
    'font-size': size,
    'font-weight': 700,
    'text-anchor': 'middle',
  };
  return drawing('text', { ...place, fill: '#fff' }, letters);
}
