/** What the desktop process and the background service say to each other on the control connection. */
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

/** The exit code of a service that finds another one at work in its state directory. */
export const RUNS_ALREADY = 3;

/** First byte of a binary frame: bytes of one session (terminal output) on one channel. */
export const SESSION_DATA = 0x01;
