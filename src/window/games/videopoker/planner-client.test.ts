import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../../common/clock.ts';
import { answerPlan, createPlanner, type PlannerWorker, type PlanRequest } from './planner-client.ts';

const DEALT = ['KS', 'KH', 'KD', '2C', '7H'].map(([rank, suit]) => ({ rank, suit }));

/** Answers like the real worker, unless it is silent. */
class Worker implements PlannerWorker {
  onmessage: PlannerWorker['onmessage'] = null;
  onerror: PlannerWorker['onerror'] = null;
  isSilent = false;
  asked = 0;
  isEnded = false;

  postMessage(request: PlanRequest) {
    this.asked += 1;
    if (this.isSilent) return;
    const data = structuredClone(answerPlan(request));
    queueMicrotask(() => this.onmessage?.call(this as never, { data } as MessageEvent));
  }

  terminate() {
    this.isEnded = true;
  }
}

test('the worker finds the best hold, and the window does so itself after the worker has failed', async () => {
  const clock = new ManualClock();
  const worker = new Worker();
  const planner = createPlanner(() => worker, clock);
  const holds = async () => (await planner.ask('bestHold', DEALT, { category: 'fullHouse' })).mask;
  assert.equal(await holds(), 15);
  await assert.rejects(planner.ask('prepare', { category: 'flush', rank: 'K' }), /repeated-rank option/);
  assert.equal(worker.asked, 2);

  worker.isSilent = true;
  const late = [holds(), holds()];
  await clock.pass(30_000);
  assert.deepEqual(await Promise.all(late), [15, 15]);
  assert.equal(worker.isEnded, true);
  assert.equal(await holds(), 15);
  assert.equal(worker.asked, 4);
});

test('a window without workers plans by itself', async () => {
  const planner = createPlanner(() => {
    throw new Error('No workers here.');
  }, new ManualClock());
  assert.equal((await planner.ask('prepare', { category: 'royalFlush' })).candidateCount, 4);
});

test('an unknown request to the planner is answered with an error', () => {
  const request = { id: 7, method: 'clearCache', args: [] } as unknown as PlanRequest;
  assert.deepEqual(answerPlan(request), { id: 7, error: 'Unknown strategy operation.' });
});
