import { countBytes, MAX_SCRIPT_BYTES } from '../../../common/scripts/source.ts';
import { recall, remember } from '../../remember.ts';

const AUTOSAVE_MS = 350;

export interface StoredScript {
  /** What the player has left here; null: nothing that can be used. */
  read(): string | null;
  /** He has changed the text: it is stored when he pauses. */
  edited(): void;
  /** Stores what he has changed, now. */
  save(): void;
  close(): void;
}

export interface StoredScriptOptions {
  readonly game: string;
  readonly getText: () => string;
  /** Another window of this game has stored its text. */
  readonly onNews: (text: string) => void;
  readonly onTooLong: () => void;
}

/** The script of a game outlives its window. What two windows have open, the last one to edit it stores. */
export function storeScript({ game, getText, onNews, onTooLong }: StoredScriptOptions): StoredScript {
  const key = `vorn.originals.code.v1.${game}`;
  const closed = new AbortController();
  let isEdited = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isUsable = (text: string | null): text is string =>
    text !== null && text.trim() !== '' && countBytes(text) <= MAX_SCRIPT_BYTES;

  function save(): void {
    clearTimeout(timer);
    if (!isEdited) return;
    const text = getText();
    if (countBytes(text) > MAX_SCRIPT_BYTES) return onTooLong();
    isEdited = false;
    remember(key, text);
  }

  const { signal } = closed;
  addEventListener('pagehide', save, { signal });
  addEventListener(
    'storage',
    ({ key: changed, newValue }) => {
      if (changed === key && !isEdited && isUsable(newValue)) onNews(newValue);
    },
    { signal },
  );

  return {
    read() {
      const text = recall(key);
      return isUsable(text) ? text : null;
    },
    edited() {
      isEdited = true;
      clearTimeout(timer);
      timer = setTimeout(save, AUTOSAVE_MS);
    },
    save,
    close() {
      save();
      closed.abort();
    },
  };
}
