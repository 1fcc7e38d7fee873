export interface SeenRequest {
  readonly method: string;
  readonly path: string;
  readonly host: string;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}

export interface Answer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string | string[]>>;
  readonly body: string;
}

/** Leaves the request waiting, cuts its line, or breaks the connection that it has come by. */
export type Silence = 'nothing' | 'cut' | 'disconnected';
