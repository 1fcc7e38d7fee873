import { prepare } from './planner.ts';
import { answerPlan, type PlanRequest } from './planner-client.ts';

// The first question must not wait for the list of all hands.
prepare({ category: 'royalFlush' });

self.onmessage = ({ data }: MessageEvent<PlanRequest>) => self.postMessage(answerPlan(data));
