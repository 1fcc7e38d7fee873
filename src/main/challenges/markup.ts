/*
 * Turns the HTML of a page into a tree, and finds elements and readable text in it. `parseHtml`
 * goes through the text once with a stack of open elements, and new text or elements go into the
 * one on top. Attribute values are decoded while parsing, but text stays encoded in the tree until
 * `plainText` collects it.
 */
import { own } from '../../common/json.ts';

/** An element of a web page. This small parser accepts faulty pages, and finds elements by their class. */
export interface PageElement {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  /**
   * Text pieces are strings as they stood in the page, with their entities.
   */
  readonly children: (PageElement | string)[];
  /** True if the element has its end tag, or needs none. */
  closed: boolean;
}

const MOST_ELEMENTS = 50_000;
/**
 * This also limits how deep the recursion of `descendants` and `collectText` can go.
 */
const DEEPEST = 128;

const VOID_ELEMENTS = new Set(
  'area base br col embed hr img input link meta param source track wbr'.split(' '),
);
const BLOCK_ELEMENTS = new Set('p div li ul ol pre section article blockquote h1 h2 h3 h4 h5 h6'.split(' '));
/** The content of these elements is not markup. */
const RAW_ELEMENTS = new Set(['script', 'style']);
const SILENT_ELEMENTS = new Set(['script', 'style', 'noscript', 'iframe']);

const ENTITIES: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: ' ',
  ensp: ' ',
  emsp: ' ',
  thinsp: ' ',
  ndash: '–',
  mdash: '—',
  hellip: '…',
  laquo: '«',
  raquo: '»',
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
  bull: '•',
  middot: '·',
  copy: '©',
  reg: '®',
  trade: '™',
  euro: '€',
  pound: '£',
  yen: '¥',
};

/**
 * Works in one pass, so "&amp;lt;" becomes "&lt;" and is not decoded again. Unknown names stay as
 * they are, and so does "&AMP;", because the table is case-sensitive.
 */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|([a-z][a-z\d]+));/gi, (whole, hex, decimal, name) => {
    if (name) return own(ENTITIES, name) ?? whole;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    // Zero, surrogates and numbers above the Unicode range become the replacement character.
    // `String.fromCodePoint` would throw for the last of these.
    const isCharacter = code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff);
    return isCharacter ? String.fromCodePoint(code) : '\ufffd';
  });
}

const NAME = '[a-z][\\w:-]*';
const END_TAG = new RegExp(`^\\s*/\\s*(${NAME})`, 'i');
const START_TAG = new RegExp(`^\\s*(${NAME})`, 'i');
const ATTRIBUTE = /([^\s=<>/]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s<>]+)))?/g;

/** Returns the page as a tree. Null: it has too many elements, or they are nested too deeply. */
export function parseHtml(text: string): PageElement | null {
  const root: PageElement = { name: '', attributes: new Map(), children: [], closed: true };
  // The root stays at the bottom of the stack, so there is always an element to add to.
  const open = [root];
  const addText = (piece: string) => {
    if (piece) open.at(-1)!.children.push(piece);
  };
  let elements = 0;
  let at = 0;
  while (at < text.length) {
    const start = text.indexOf('<', at);
    addText(text.slice(at, start < 0 ? undefined : start));
    if (start < 0) break;
    if (text.startsWith('<!--', start)) {
      const end = text.indexOf('-->', start + 4);
      // The page ends inside a comment. The tree so far is kept, and elements still open keep
      // `closed` false.
      if (end < 0) break;
      at = end + 3;
      continue;
    }
    const end = findTagEnd(text, start + 1);
    if (end < 0) break;
    const inside = text.slice(start + 1, end);
    at = end + 1;
    if (/^[!?]/.test(inside)) continue;

    const endName = END_TAG.exec(inside)?.[1]?.toLowerCase();
    const startTag = START_TAG.exec(inside);
    if (endName) {
      // An end tag also takes everything opened inside its element off the stack, but only the
      // element itself counts as closed. In "<div><b>x</div>" the "b" stays unclosed. An end tag
      // without a start is ignored.
      const place = open.findLastIndex((element, depth) => depth > 0 && element.name === endName);
      if (place > 0) open.splice(place)[0]!.closed = true;
      continue;
    }
    if (!startTag) {
      // What does not start like a tag is text, for example "<3 items>".
      addText(`<${inside}>`);
      continue;
    }
    elements += 1;
    if (elements > MOST_ELEMENTS || open.length > DEEPEST) return null;
    const name = startTag[1]!.toLowerCase();
    const attributes = readAttributes(inside.slice(startTag[0].length));
    const closed = VOID_ELEMENTS.has(name) || /\/\s*$/.test(inside);
    const element: PageElement = { name, attributes, children: [], closed };
    open.at(-1)!.children.push(element);
    if (closed) continue;
    if (RAW_ELEMENTS.has(name)) {
      // The content is skipped and not kept, so a "<" in a script can't open elements. Without an
      // end tag, the rest of the page is dropped.
      const close = new RegExp(`</\\s*${name}[^>]*>`, 'gi');
      close.lastIndex = at;
      if (!close.exec(text)) break;
      element.closed = true;
      at = close.lastIndex;
      continue;
    }
    open.push(element);
  }
  return root;
}

/** Returns the position of the ">" that ends a tag, or -1. A ">" in a quoted value doesn't count. */
function findTagEnd(text: string, from: number): number {
  // A quote counts only as the first sign of a value, after "=" and optional spaces. A stray
  // apostrophe elsewhere in a tag therefore doesn't hide its ">".
  let quote = '';
  let isValueNext = false;
  for (let at = from; at < text.length; at++) {
    const sign = text[at]!;
    if (quote) {
      if (sign === quote) quote = '';
    } else if (sign === '>') {
      return at;
    } else if (isValueNext && (sign === '"' || sign === "'")) {
      quote = sign;
      isValueNext = false;
    } else if (sign === '=') {
      isValueNext = true;
    } else if (!/\s/.test(sign)) {
      isValueNext = false;
    }
  }
  return -1;
}

function readAttributes(text: string): ReadonlyMap<string, string> {
  const attributes = new Map<string, string>();
  for (const [, name = '', double, single, bare] of text.matchAll(ATTRIBUTE)) {
    const key = name.toLowerCase();
    // The first of several equal attributes wins, as in browsers. One without a value gets an
    // empty string.
    if (!attributes.has(key)) attributes.set(key, decodeEntities(double ?? single ?? bare ?? ''));
  }
  return attributes;
}

/**
 * Compares whole class names, so "tgme_widget_message_text" is not a "tgme_widget_message".
 */
export function hasClass(element: PageElement, name: string): boolean {
  return (element.attributes.get('class') ?? '').split(/\s+/).includes(name);
}

/** Returns all elements from here down that pass `test`, except `isOutside` ones and what they contain. */
export function descendants(
  element: PageElement,
  test: (element: PageElement) => boolean,
  isOutside: (element: PageElement) => boolean = () => false,
): readonly PageElement[] {
  const below = element.children.flatMap((child) =>
    typeof child === 'string' || isOutside(child) ? [] : descendants(child, test, isOutside),
  );
  // An element comes before its contents, so the results are in page order. `isOutside` is not
  // asked about the element where the search starts.
  return test(element) ? [element, ...below] : below;
}

/** Returns the text with its line breaks, as a reader sees it. */
export function plainText(element: PageElement): string {
  // Spaces are squeezed first, so that at most one is left on each side of a line break. Only then
  // do blank lines become adjacent breaks that can be limited. "<p>a</p><p>b</p>" gives "a", one
  // blank line and "b".
  return collectText(element)
    .replace(/\r\n?/g, '\n')
    .replace(/[\t\f\v \u00a0]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

function collectText(node: PageElement | string): string {
  // Decoding after parsing keeps "&lt;b&gt;" as text that can't become a tag.
  if (typeof node === 'string') return decodeEntities(node);
  if (SILENT_ELEMENTS.has(node.name)) return '';
  if (node.name === 'br' || node.name === 'hr') return '\n';
  if (node.name === 'img') return node.attributes.get('alt') ?? '';
  const text = node.children.map(collectText).join('');
  return BLOCK_ELEMENTS.has(node.name) ? `\n${text}\n` : text;
}
