import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { endProcess } from '@brenvik/host-core';
import { RUNS_ALREADY } from '@brenvik/remote-protocol';
import { holdOwnVersion, userStateDir } from '@brenvik/state';
import { startService } from './service';

const stateDir = userStateDir();
holdOwnVersion(fileURLToPath(import.meta.url));

/** All terminals depend on this process, so an error in one request is logged and must not end it. */
process.on('uncaughtException', (error) => console.error(new Date().toISOString(), error));
process.on('unhandledRejection', (error) => console.error(new Date().toISOString(), error));
/** The log may be a pipe that nothing reads any more. */
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

const service = await startService({
  stateDir,
  version: process.env.BRENVIK_APP_VERSION || undefined,
  firstPort: process.env.BRENVIK_DEV === '1' ? 3947 : 3847,
  onShutdown: () => void end(),
}).catch((error) => {
  console.error('The service could not start:', error);
  process.exit(1);
});
if (!service) {
  console.error(`A service already runs for ${stateDir}.`);
  process.exit(RUNS_ALREADY);
}
console.log(new Date().toISOString(), `Listening on 127.0.0.1:${service.port} for ${stateDir}`);

/** The app kills a service that takes longer than 8 s to stop. */
const STOP_MS = 7_000;

let ending: Promise<void> | undefined;
async function end(): Promise<void> {
  ending ??= service?.stop();
  await Promise.race([ending, wait(STOP_MS)]).catch((error) =>
    console.error('The service did not stop in order:', error),
  );
  await endProcess();
}
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end());
