/** The casino says no: nothing was booked. The type and the message are what the player's client reads. */
export class Refusal extends Error {
  readonly errorType: string;

  constructor(errorType: string, message: string) {
    super(message);
    this.errorType = errorType;
  }
}
