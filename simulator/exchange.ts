export interface SeenRequest {
  readonly method: string;
  readonly path: string;
  readonly host: string;
  /** The names are in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}

export interface Answer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string | string[]>>;
  readonly body: string;
}

/**
 * The request gets no answer. `nothing`: it stays open. `cut`: it is ended. `disconnected`: its whole
 * connection is closed, with all other requests.
 */
export type Silence = 'nothing' | 'cut' | 'disconnected';
