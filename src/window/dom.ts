type Attributes = Readonly<Record<string, string | number | boolean | undefined>>;

/**
 * Builds an element: `element('button', { class: 'button', type: 'button' }, 'Start')`. True gives an
 * attribute without a value, false and undefined give none. Texts never become markup.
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

/** Builds a button that calls `act` at each click: `actionButton(stop, { class: 'button' }, 'Stop')`. */
export function actionButton(
  act: (event: MouseEvent) => void,
  attributes: Attributes,
  ...children: readonly (Node | string)[]
): HTMLButtonElement {
  const button = element('button', { type: 'button', ...attributes }, ...children);
  button.addEventListener('click', act);
  return button;
}

/** Like `element`, for SVG: `drawing('circle', { r: 4 })`. */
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

/** Does nothing if the text is the same: writing it again would make the browser lay out the page again. */
export function setText(node: Element, text: string): void {
  if (node.textContent !== text) node.textContent = text;
}

/** Buttons that were pressed with a key and then disabled. */
const pressedByKey = new WeakSet<HTMLButtonElement>();

/**
 * A disabled button loses the focus. If it was pressed with a key, it gets the focus back when it is enabled
 * again, unless the player has clicked or focused something else.
 */
export function setDisabled(button: HTMLButtonElement, isDisabled: boolean): void {
  if (isDisabled && button.matches(':focus-visible')) {
    pressedByKey.add(button);
    document.addEventListener('pointerdown', () => pressedByKey.delete(button), { once: true });
  }
  button.disabled = isDisabled;
  if (!isDisabled && pressedByKey.delete(button) && document.activeElement === document.body) button.focus();
}

/** For buttons that open a window: a held Enter key would open one after another. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (!event.repeat || event.key !== 'Enter') return;
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Whether a key stops the run: Escape does, unless a dialog is open or the page has another use for it. The large
 * script editor is a dialog too, but the player sees his script bet there.
 */
export function isStopKey({ key, defaultPrevented }: KeyboardEvent): boolean {
  const hidesRun = 'dialog[open]:not(.vorn-code-dialog)';
  return key === 'Escape' && !defaultPrevented && !document.querySelector(hidesRun);
}

/** Fails if the page has no such element. */
export function byId<E extends HTMLElement = HTMLElement>(id: string): E {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no element "${id}".`);
  return found as E;
}
