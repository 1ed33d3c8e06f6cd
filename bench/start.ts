import { type Home, startApp, temporaryHome } from '@brenvik/tests/support/runningApp';
import type { Measurement } from './measure';

const STARTS = 11;
/** Two rows of equal starts differ by as much on a busy computer. */
const NOISE = 0.1;

/** From the launch of the program to the first picture of its window. */
async function startMs(home: Home): Promise<number> {
  const began = Date.now();
  const running = await startApp(home);
  try {
    const { app } = await running.window();
    for (;;) {
      const paintedAt = await app.evaluate(() => {
        const paint = performance.getEntriesByName('first-paint')[0];
        return paint && performance.timeOrigin + paint.startTime;
      });
      if (paintedAt) return paintedAt - began;
    }
  } finally {
    await running.quit();
  }
}

/** The background service must not make the user wait for the window. */
export async function measure(): Promise<Measurement[]> {
  const withService = await temporaryHome();
  const alone = await temporaryHome();
  alone.env.BRENVIK_HOST_IN_APP = '1';
  const times = { withService: [] as number[], alone: [] as number[] };
  try {
    // The first start makes the profile and the service.
    await startMs(withService);
    await startMs(alone);
    for (let count = 0; count < STARTS; count++) {
      times.withService.push(await startMs(withService));
      times.alone.push(await startMs(alone));
    }
  } finally {
    await withService.remove();
    await alone.remove();
  }
  // The fastest start is the one that nothing else on this computer has held up.
  const [serviceMs, aloneMs] = [Math.min(...times.withService), Math.min(...times.alone)];
  return [
    {
      name: 'warm start to the first picture, with the background service',
      ratio: serviceMs / aloneMs,
      limit: 1 + NOISE,
      detail: `${serviceMs.toFixed(0)} ms, with everything in one process ${aloneMs.toFixed(0)} ms`,
    },
  ];
}
