/** The messages on the control connection between the desktop process and the background service. */
export interface ControlCall {
  readonly type: 'invoke';
  readonly id: number;
  readonly channel: string;
  readonly args: readonly unknown[];
}
export type ControlAnswer =
  | { readonly type: 'response'; readonly id: number; readonly ok: true; readonly result?: unknown }
  | { readonly type: 'response'; readonly id: number; readonly ok: false; readonly error: string };
export interface ControlEvent {
  readonly type: 'event';
  readonly channel: string;
  readonly payload: unknown;
}

/** The service exits with this code when another one already runs for its state directory. */
export const RUNS_ALREADY = 3;

/** The first byte of a binary frame, which carries the terminal output of one session. */
export const SESSION_DATA = 0x01;
