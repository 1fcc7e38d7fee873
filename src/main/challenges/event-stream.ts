import { FeedError } from './feed.ts';

const MOST_EVENT_BYTES = 1024 * 1024;

/** Splits a server-sent event stream into its events. Throws "too_large" if an event is too long. */
export function createSseParser(onEvent: (type: string, data: string) => void): { push(text: string): void } {
  let rest = '';
  let type = '';
  let data: string[] = [];
  let size = 0;

  const takeLine = (line: string) => {
    if (line === '') {
      if (data.length > 0) onEvent(type || 'message', data.join('\n'));
      type = '';
      data = [];
      size = 0;
      return;
    }
    const colon = line.indexOf(':');
    const field = colon < 0 ? line : line.slice(0, colon);
    const value = colon < 0 ? '' : line.slice(colon + 1).replace(/^ /, '');
    if (field === 'event') type = value;
    if (field === 'data') data.push(value);
  };

  return {
    push(text) {
      rest += text;
      // A "\r" at the very end may be the first half of "\r\n".
      for (let end = /\r\n|\n|\r(?!$)/.exec(rest); end; end = /\r\n|\n|\r(?!$)/.exec(rest)) {
        const line = rest.slice(0, end.index);
        rest = rest.slice(end.index + end[0].length);
        size += Buffer.byteLength(line) + 1;
        if (size > MOST_EVENT_BYTES) throw new FeedError('too_large');
        takeLine(line);
      }
      if (size + Buffer.byteLength(rest) > MOST_EVENT_BYTES) throw new FeedError('too_large');
    },
  };
}
