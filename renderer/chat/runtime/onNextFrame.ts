import type { Stop } from '@brenvik/shared-types/stop';

/** Runs once, with the next frame. A hidden page draws no frames, so a timer stands by. */
export function onNextFrame(run: () => void): Stop {
  const once = () => {
    stop();
    run();
  };
  const timer = setTimeout(once, 150);
  const frame = requestAnimationFrame(once);
  function stop(): void {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  }
  return stop;
}
