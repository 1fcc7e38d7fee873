import type { Draw } from '../../simulator/fair.ts';
import { type Misbehaviour, reverseOrder } from '../../simulator/misbehaviour.ts';
import type { Simulator } from '../../simulator/simulator.ts';

const refusal = (errorType: string, status: number) => ({ errorType, message: 'No.', status });
const STEPS = ['blackjack', 'hilo', 'video-poker', 'slots-samurai'].map(
  (game) => `/_api/casino/${game}/next`,
);
const SILENCES = ['cut', 'disconnected', 'nothing', 'page', 500] as const;

/** Faults of the casino, with bets and with other requests of the windows. */
const FAULTS: readonly (() => Misbehaviour)[] = [
  ...SILENCES.flatMap((answer) => [() => ({ answer }), () => ({ answer, booked: true })]),
  () => ({ answer: refusal('insufficientBalance', 400) }),
  () => ({ answer: refusal('parallelCasinoBet', 200), times: 3 }),
  // After so many refused steps, a run ends inside its hand.
  ...STEPS.map((on) => () => ({ on, answer: refusal('slowDown', 400), times: 6 })),
  () => ({ delayMs: 3000 }),
  () => ({ delayMs: 90_000 }),
  () => ({ times: 3, wait: reverseOrder(3) }),
  () => ({ houseBet: 'before', times: 10 }),
  () => ({ houseBet: 'never', times: 10 }),
  () => ({ houseBet: 5000, times: 10 }),
  () => ({ on: 'RotateSeedPair', answer: 'cut' }),
  () => ({ on: 'RotateSeedPair', answer: 'cut', booked: true }),
  () => ({ on: 'RotateSeedPair', delayMs: 5000 }),
  () => ({ on: 'ActiveCasinoBets', answer: 403, times: 3 }),
  () => ({ on: 'UserBalances', answer: 'cut' }),
];

/** Causes a random fault every few seconds. Returns a function that ends this. */
export function makeTrouble(simulator: Simulator, chance: Draw): () => void {
  let isOver = false;
  const next = () => {
    simulator.behave();
    if (isOver) return;
    const place = Math.floor(chance() * (FAULTS.length + 1));
    const fault = FAULTS[place];
    if (fault) simulator.misbehave(fault());
    else simulator.dropSockets(chance() < 0.5 ? undefined : 1001);
    setTimeout(next, 1000 + chance() * 8000);
  };
  next();
  return () => {
    isOver = true;
  };
}
