import { systemClock, wait } from '../../../common/clock.ts';
import { element } from '../../dom.ts';

interface FileHandle {
  createWritable(): Promise<WritableStream & { write(text: string): Promise<void>; abort(): Promise<void> }>;
}

declare global {
  /** The system's save dialog. Not all browsers have it. */
  var showSaveFilePicker:
    | ((options: {
        readonly suggestedName: string;
        readonly types: readonly {
          readonly description: string;
          readonly accept: Record<string, string[]>;
        }[];
      }) => Promise<FileHandle>)
    | undefined;
}

const LINK_LIFE_MS = 1000;
/**
 * The browser only opens the dialog after a click or a key press, and learns of it a moment after the page. If
 * the page asked at once, Ctrl+S would often fail.
 */
const ACTIVATION_MS = 50;

/** Lets the player save a script as a file. False: he has cancelled. */
export async function saveScriptFile(name: string, source: string): Promise<boolean> {
  const choose = globalThis.showSaveFilePicker;
  if (!choose) {
    download(name, source);
    return true;
  }
  try {
    await wait(ACTIVATION_MS, systemClock);
    const file = await choose({
      suggestedName: name,
      types: [{ description: 'JavaScript', accept: { 'text/javascript': ['.js'] } }],
    });
    // The old file stays as it is until `close` replaces it with the complete new one.
    const writable = await file.createWritable();
    try {
      await writable.write(source);
      await writable.close();
    } catch (error) {
      await writable.abort().catch(() => {});
      throw error;
    }
    return true;
  } catch (error) {
    if ((error as Error).name === 'AbortError') return false;
    throw error;
  }
}

function download(name: string, source: string): void {
  const href = URL.createObjectURL(new Blob([source], { type: 'text/javascript;charset=utf-8' }));
  const link = element('a', { href, download: name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(href), LINK_LIFE_MS);
}
