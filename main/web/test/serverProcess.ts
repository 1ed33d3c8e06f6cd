import { startServer } from '@brenvik/local-services/server';

/** Runs the server in a process of its own, and tells how much it holds when it is asked. */
const [folder = '', port] = process.argv.slice(2);
const { address } = await startServer({ folder, port: Number(port) });
process.on('message', () => {
  globalThis.gc?.();
  process.send?.(process.memoryUsage().heapUsed + process.memoryUsage().external);
});
process.on('disconnect', () => process.exit());
process.send?.(address);
