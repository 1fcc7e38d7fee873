import { prepare } from './planner.ts';
import { answerPlan, type PlanRequest } from './planner-client.ts';

// Calculates the list of all hands now, so that the first question need not wait for it.
prepare({ category: 'royalFlush' });

self.onmessage = ({ data }: MessageEvent<PlanRequest>) => self.postMessage(answerPlan(data));
