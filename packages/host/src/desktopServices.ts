import type { VerificationCheck } from '@brenvik/shared-types';

/** A picture, as the assistant and the agents get it. */
export interface Picture {
  readonly base64: string;
  readonly mimeType: string;
  readonly width: number;
  readonly height: number;
}

export type ClipboardContent =
  | { readonly text: string }
  | {
      readonly image: {
        readonly jpegBase64: string;
        readonly width: number;
        readonly height: number;
      };
    };

export interface Notice {
  readonly title: string;
  readonly body: string;
  readonly sound?: string;
}

/** Opens a page of the user's own app, and finds texts, clicks and types there. */
export type BrowserCheck = Extract<VerificationCheck, { readonly url: string }>;

/**
 * What the host asks of the desktop, wherever the host runs: in the same process these are plain calls, in the
 * background service they travel to a window. With no window open nobody answers: every call ends by itself with
 * the outcome named here.
 */
export interface DesktopServices {
  notify(notice: Notice): Promise<void>;
  playSound(sound: string): Promise<{ readonly played: boolean }>;
  /** False: nobody could; the host uses a trash of its own. */
  trashItem(path: string): Promise<boolean>;
  /** Null: it may be used; else the reason for the user. */
  microphoneAccess(): Promise<string | null>;
  readClipboard(): Promise<ClipboardContent | null>;
  writeClipboard(text: string): Promise<void>;
  captureEditor(): Promise<Picture | null>;
  /** The system has no pseudo-terminal left; ends when the user has answered. */
  ptyLimitReached(): Promise<void>;
  track(event: string, properties: Readonly<Record<string, unknown>>): void;
  feedEvent(event: object): void;
  locale(): string;
  clipboardImageDir(): string;
  /** A call of the built-in browser by its name. */
  browser(method: string, args: readonly unknown[]): Promise<unknown>;
  /** What the check found. It throws what went wrong, in a sentence. */
  verifyBrowserCheck(check: BrowserCheck, signal: AbortSignal): Promise<string>;
}
