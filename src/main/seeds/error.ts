export class SeedError extends Error {
  readonly code: string;

  constructor(message: string, code = 'SEED_ERROR') {
    super(message);
    this.name = 'SeedError';
    this.code = code;
  }
}
