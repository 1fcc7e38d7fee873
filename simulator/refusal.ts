/** The casino refuses a request and books nothing. The client receives the type and the message. */
export class Refusal extends Error {
  readonly errorType: string;
  /** The HTTP status, for answers to bet requests. GraphQL always answers with 200. */
  readonly status: number;

  constructor(errorType: string, message: string, status = 400) {
    super(message);
    this.errorType = errorType;
    this.status = status;
  }
}
