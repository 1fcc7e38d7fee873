// The practice casino in a process of its own: a real one takes none of our time. See road.ts.
import { startSimulator } from '../simulator/simulator.ts';

const { port, publicKeyHash, url, host, account, misbehave } = await startSimulator();
const { token, session, name } = account;
process.on('message', (delayMs: number) => {
  misbehave({ on: 'dice', times: Number.POSITIVE_INFINITY, delayMs });
});
process.on('disconnect', () => process.exit());
process.send?.({ casino: { port, publicKeyHash, url, host }, account: { token, session, name } });
