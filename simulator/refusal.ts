/** The casino says no: nothing was booked. The type and the message are what the player's client reads. */
export class Refusal extends Error {
  readonly errorType: string;
  /** Of a bet call's reply; GraphQL always answers with 200. */
  readonly status: number;

  constructor(errorType: string, message: string, status = 400) {
    super(message);
    this.errorType = errorType;
    this.status = status;
  }
}
