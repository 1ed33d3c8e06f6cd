let isAsked = false;
let end: (() => void) | undefined;

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    // A second signal ends the app at once if it cannot quit in order yet.
    if (isAsked && !end) process.exit(1);
    isAsked = true;
    end?.();
  });
}

/** Calls `quit` when the user or the system ends the app, also for a signal that came during the start. */
export function onEndSignal(quit: () => void): void {
  end = quit;
  if (isAsked) quit();
}
