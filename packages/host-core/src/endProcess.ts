import { setTimeout as wait } from 'node:timers/promises';

const FILE_WORK_MS = 500;
const STEP_MS = 25;

const hasFileWork = () =>
  process.getActiveResourcesInfo().some((resource) => resource.startsWith('FSReq'));

/** An ordinary exit waits for pending file operations. On a disk that no longer responds, it would never end. */
export async function endProcess(): Promise<never> {
  for (let waited = 0; hasFileWork(); waited += STEP_MS) {
    if (waited >= FILE_WORK_MS) process.kill(process.pid, 'SIGKILL');
    await wait(STEP_MS);
  }
  process.exit();
}
