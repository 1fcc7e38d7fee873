type Attributes = Readonly<Record<string, string | number | boolean | undefined>>;

/**
 * Builds an element: `element('button', { class: 'button', type: 'button' }, 'Start')`. True gives an empty
 * attribute, false and undefined none. Texts become text nodes, never markup.
 */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const node = document.createElement(tag);
  setAttributes(node, attributes);
  node.append(...children);
  return node;
}

/** A button that does something: `actionButton(stop, { class: 'button' }, 'Stop')`. */
export function actionButton(
  act: (event: MouseEvent) => void,
  attributes: Attributes,
  ...children: readonly (Node | string)[]
): HTMLButtonElement {
  const button = element('button', { type: 'button', ...attributes }, ...children);
  button.addEventListener('click', act);
  return button;
}

/** As `element`, for a drawing: `drawing('circle', { r: 4 })`. */
export function drawing<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly (Node | string)[]
): SVGElementTagNameMap[Tag] {
  const node = document.createElementNS('http://www.w3.org/2000/svg', tag);
  setAttributes(node, attributes);
  node.append(...children);
  return node;
}

function setAttributes(node: Element, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined && value !== false) node.setAttribute(name, value === true ? '' : String(value));
  }
}

/** Leaves a text alone that is there already: what is drawn many times a second would have the page laid out anew. */
export function setText(node: Element, text: string): void {
  if (node.textContent !== text) node.textContent = text;
}

/** Disabled buttons that a key has pressed. */
const pressedByKey = new WeakSet<HTMLButtonElement>();

/**
 * A disabled button loses the focus. Who has pressed it with a key finds the focus there again once the button can be
 * pressed, unless he has gone on meanwhile.
 */
export function setDisabled(button: HTMLButtonElement, isDisabled: boolean): void {
  if (isDisabled && button.matches(':focus-visible')) {
    pressedByKey.add(button);
    document.addEventListener('pointerdown', () => pressedByKey.delete(button), { once: true });
  }
  button.disabled = isDisabled;
  if (!isDisabled && pressedByKey.delete(button) && document.activeElement === document.body) button.focus();
}

/** Escape stops what runs, unless something on the page has a use of its own for it. */
export function isStopKey({ key, defaultPrevented }: KeyboardEvent): boolean {
  return key === 'Escape' && !defaultPrevented && !document.querySelector('dialog[open]');
}

/** An element that the page's markup always has. */
export function byId<E extends HTMLElement = HTMLElement>(id: string): E {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no element "${id}".`);
  return found as E;
}
