// Starts the practice casino alone: node --import tsx simulator/main.ts [port]
import { browserFlags, startSimulator } from './simulator.ts';

const simulator = await startSimulator({ port: Number(process.argv[2] ?? 0) });
console.log(`The practice casino listens at 127.0.0.1:${simulator.port} and is called ${simulator.url}.`);
console.log(`Name: ${simulator.account.name}\nAPI key: ${simulator.account.token}\nBrowser flags:`);
for (const flag of browserFlags(simulator)) console.log(`  ${JSON.stringify(flag)}`);
