import type { ArgumentKinds } from './argumentKinds';

export interface ErrorReport {
  readonly message: string;
  readonly name?: string;
  readonly stack?: string;
  readonly source?: string;
}

/** Wrong arguments are ignored, so that a report never causes another error. */
export interface TelemetryRequests {
  'telemetry:track': (name: string, properties?: Readonly<Record<string, unknown>>) => void;
  'telemetry:reportError': (report: ErrorReport) => void;
}

export const telemetryArguments: ArgumentKinds<TelemetryRequests> = {
  'telemetry:track': ['any', 'any'],
  'telemetry:reportError': ['any'],
};
