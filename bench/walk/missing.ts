import type { DOMWindow } from 'jsdom';

const nothing = () => {};

/** Adds the browser features that our pages use and jsdom lacks. Most of them do nothing. */
export function addMissing(view: DOMWindow): void {
  const pen: object = new Proxy(Object, { get: () => () => pen, set: () => true });
  Object.assign(view.HTMLCanvasElement.prototype, { getContext: () => pen });
  Object.assign(view.HTMLMediaElement.prototype, { play: async () => {} });
  Object.assign(view.Element.prototype, {
    animate: () => ({ cancel: nothing, finished: Promise.resolve() }),
    getAnimations: () => [],
    scrollIntoView: nothing,
    checkVisibility: () => true,
  });
  Object.assign(view.URL, { createObjectURL: () => '#', revokeObjectURL: nothing });
  Object.assign(view.HTMLElement.prototype, { showPopover: nothing, hidePopover: nothing });
  Object.assign(view.HTMLDialogElement.prototype, {
    showModal(this: HTMLDialogElement) {
      this.open = true;
    },
    close(this: HTMLDialogElement) {
      this.open = false;
      this.dispatchEvent(new view.Event('close'));
    },
  });
  Object.assign(view.document, { timeline: { currentTime: 0 } });
}
