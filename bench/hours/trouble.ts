import type { Draw } from '../../simulator/fair.ts';
import { type Misbehaviour, reverseOrder } from '../../simulator/misbehaviour.ts';
import type { Simulator } from '../../simulator/simulator.ts';

const refusal = (errorType: string, status: number) => ({ errorType, message: 'No.', status });
const SILENCES = ['cut', 'disconnected', 'nothing', 'page', 500] as const;

/** All that can go wrong with a bet, and with what else the windows ask for. */
const FAULTS: readonly (() => Misbehaviour)[] = [
  ...SILENCES.flatMap((answer) => [() => ({ answer }), () => ({ answer, booked: true })]),
  () => ({ answer: refusal('insufficientBalance', 400) }),
  () => ({ answer: refusal('parallelCasinoBet', 200), times: 3 }),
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

/** One thing after another goes wrong, every few seconds. Gives the function that ends it. */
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
