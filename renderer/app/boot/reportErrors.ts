import type { ErrorReport } from '@brenvik/shared-types';
import { bridge } from '../bridge';

const detailsOf = (error: unknown): Pick<ErrorReport, 'name' | 'stack'> =>
  error instanceof Error ? { name: error.name, stack: error.stack } : {};

/** What no code of ours has caught goes to the desktop process, which takes out what is private. */
export function reportErrors(): void {
  // A report that fails is dropped: it must not make the next one.
  const report = (error: ErrorReport) =>
    bridge.telemetry?.reportError?.(error)?.catch(() => undefined);

  window.addEventListener('error', ({ error, message }) => {
    const text = (error instanceof Error && error.message) || message || 'unknown error';
    report({ message: text, ...detailsOf(error), source: 'renderer' });
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    const message = reason instanceof Error ? reason.message : String(reason);
    report({ message, ...detailsOf(reason), source: 'renderer-rejection' });
  });
}
