import type { ArgumentKinds } from './argumentKinds';

export interface ErrorReport {
  readonly message: string;
  readonly name?: string;
  readonly stack?: string;
  readonly source?: string;
}

/** Wrong arguments are ignored: a report never makes a second failure. */
export interface TelemetryRequests {
  'telemetry:track': (name: string, properties?: Readonly<Record<string, unknown>>) => void;
  'telemetry:reportError': (report: ErrorReport) => void;
}

export const telemetryArguments: ArgumentKinds<TelemetryRequests> = {
  'telemetry:track': ['any', 'any'],
  'telemetry:reportError': ['any'],
};
