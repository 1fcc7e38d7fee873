// Keeps `console` from stopping or ending the application. Node's own console waits for a terminal that
// stands still (Ctrl+S, or a selection on Windows), and fails after it has closed or when the disk is full.
import { Console } from 'node:console';
import { write } from 'node:fs';

/** Text that nobody reads is dropped beyond this number of characters. */
const MOST_WAITING = 1_000_000;

function unhurried(descriptor) {
  let waiting = '';
  let isWriting = false;
  const flush = () => {
    const text = waiting;
    waiting = '';
    isWriting = text !== '';
    // Another thread writes, and may have to wait for hours. Text that can't be written is lost.
    if (isWriting) write(descriptor, text, flush);
  };
  process.on('exit', flush);
  return {
    write(text) {
      if (waiting.length < MOST_WAITING) waiting += text;
      if (!isWriting) flush();
    },
  };
}

globalThis.console = new Console({ stdout: unhurried(1), stderr: unhurried(2), ignoreErrors: false });
// Node doesn't use the console for its own warnings.
process.removeAllListeners('warning').on('warning', (warning) => console.error(String(warning)));
