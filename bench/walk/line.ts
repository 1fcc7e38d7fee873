import { EventEmitter } from 'node:events';
import type { Peer } from '../../simulator/live.ts';
import type { Simulator } from '../../simulator/simulator.ts';

const LINE_MS = 20;

/** Returns a `WebSocket` class that connects to the practice casino in this process. */
export function lineTo(simulator: Pick<Simulator, 'serve'>) {
  return class Line {
    onopen: (() => void) | null = null;
    onmessage: ((event: { data: string }) => void) | null = null;
    onclose: ((event: { code: number; reason: string; wasClean: boolean }) => void) | null = null;
    readonly #peer: Peer & EventEmitter;
    #isOpen = true;

    constructor(_url: string, protocol: string) {
      this.#peer = Object.assign(new EventEmitter(), {
        protocol,
        send: (data: unknown) => this.#later(() => this.onmessage?.({ data: String(data) })),
        close: (code = 1000) => this.close(code),
        terminate: () => this.close(1006),
      });
      this.#later(() => {
        simulator.serve(this.#peer);
        this.onopen?.();
      });
    }

    send(data: string): void {
      this.#later(() => this.#peer.emit('message', data));
    }

    close(code = 1000, reason = ''): void {
      if (!this.#isOpen) return;
      this.#isOpen = false;
      this.#peer.emit('close');
      setTimeout(() => this.onclose?.({ code, reason, wasClean: code !== 1006 }), LINE_MS);
    }

    #later(act: () => void): void {
      setTimeout(() => this.#isOpen && act(), LINE_MS);
    }
  };
}
