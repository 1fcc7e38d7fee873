// Makes `console` wait for nobody. Node's own writes at once: a terminal that was stopped with Ctrl+S, or by a selection
// on Windows, holds up every game, and one that has closed ends them, as do a closed pipe and a full disk.
import { Console } from 'node:console';
import { write } from 'node:fs';

/** Of what nobody reads, no more letters are kept than these. */
const MOST_WAITING = 1_000_000;

function unhurried(descriptor) {
  let waiting = '';
  let isWriting = false;
  const flush = () => {
    const text = waiting;
    waiting = '';
    isWriting = text !== '';
    // A thread of its own writes, and may stand still for hours. What can't be written is lost.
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
// Node writes its warnings past the console.
process.removeAllListeners('warning').on('warning', (warning) => console.error(String(warning)));
