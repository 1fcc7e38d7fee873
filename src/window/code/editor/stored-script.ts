import { countBytes, MAX_SCRIPT_BYTES } from '../../../common/scripts/source.ts';
import { recall, remember } from '../../remember.ts';

const AUTOSAVE_MS = 350;

export interface StoredScript {
  /** Returns the stored script. Null: there is none that can be used. */
  read(): string | null;
  /** Called when the player has changed the text. It is stored when he pauses. */
  edited(): void;
  /** Stores the changes at once. */
  save(): void;
  close(): void;
}

export interface StoredScriptOptions {
  readonly game: string;
  readonly getText: () => string;
  /** Called when another window of this game has stored its text. */
  readonly onNews: (text: string) => void;
  readonly onTooLong: () => void;
}

/** Keeps the script of a game beyond its window. If two windows edit it, the last change counts. */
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
