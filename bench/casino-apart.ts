// Runs the practice casino in its own process, so that it doesn't slow the application down. See road.ts.
import { startSimulator } from '../simulator/simulator.ts';

const { port, publicKeyHash, url, host, account, misbehave } = await startSimulator();
const { token, session, name } = account;
process.on('message', (delayMs: number) => {
  misbehave({ on: 'dice', times: Number.POSITIVE_INFINITY, delayMs });
});
process.on('disconnect', () => process.exit());
process.send?.({ casino: { port, publicKeyHash, url, host }, account: { token, session, name } });
