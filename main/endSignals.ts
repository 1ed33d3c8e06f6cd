let isAsked = false;
let end: (() => void) | undefined;

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    // Whoever asks twice before the app can quit in order does not want to wait for it.
    if (isAsked && !end) process.exit(1);
    isAsked = true;
    end?.();
  });
}

/** The signals of a user or a system that wants the app to end; one that came while it started counts now. */
export function onEndSignal(quit: () => void): void {
  end = quit;
  if (isAsked) quit();
}
