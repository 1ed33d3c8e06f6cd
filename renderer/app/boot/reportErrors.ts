import { messageOf } from '@brenvik/shared-types/result';
import { bridge } from '../bridge';

/** To the desktop process, which takes out what is private. */
export function reportError(error: unknown, source = 'renderer', message = messageOf(error)): void {
  const { name, stack } = error instanceof Error ? error : {};
  // A report that fails is dropped: it must not make the next one.
  bridge.telemetry?.reportError?.({ message, name, stack, source })?.catch(() => undefined);
}

/** What no code of ours has caught. */
export function reportErrors(): void {
  window.addEventListener('error', ({ error, message }) =>
    reportError(error, 'renderer', (error && messageOf(error)) || message || 'unknown error'),
  );
  window.addEventListener('unhandledrejection', ({ reason }) =>
    reportError(reason, 'renderer-rejection'),
  );
}
