export const FAILURES = {
  impossible: 'No hand can meet this target.',
  unconfirmed:
    'The hand could not be confirmed. Check Video Poker on Stake, finish any open hand, then select “Hand finished on Stake”.',
  drawRejected: 'The draw was rejected. Finish this hand before starting another.',
  allKept: 'Strategy unavailable. The hand was completed without replacing cards.',
} as const;

export const HAND_FINISHED = 'Hand finished on Stake';
export const NO_PAIR = 'No win';
