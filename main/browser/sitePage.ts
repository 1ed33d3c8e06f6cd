import { currentSite } from './browserView';

export { siteLogs } from './siteLogs';

/** A cookie without its value, which nobody is shown. */
export interface SiteCookie {
  readonly name: string;
  readonly domain?: string;
  readonly path?: string;
  readonly secure: boolean;
  readonly httpOnly: boolean;
  readonly session: boolean;
  /** In milliseconds since 1970. */
  readonly expires?: number;
  /** "lax" */
  readonly sameSite?: string;
}

/** The page in the built-in browser, for whoever reads it or acts on it. */
export interface SitePage {
  /** As the browser knows it, whatever the page says. */
  readonly address: string;
  readonly title: string;
  /** False after it was closed or replaced by another view. */
  readonly isOpen: boolean;
  /**
   * The value of an expression, run in the page's document as if the user had acted. Promises are awaited. The script has an
   * isolated world, so that the page cannot have replaced what it uses.
   */
  run<T>(expression: string): Promise<T>;
  /** What is visible of it, as JPEG. */
  capture(options: { readonly maxWidth: number; readonly quality: number }): Promise<Uint8Array>;
  /** The cookies for its address. */
  cookies(): Promise<readonly SiteCookie[]>;
  /** Removes everything that is stored for its origin. */
  clearStorage(): Promise<void>;
  reload(): Promise<void>;
}

/** Undefined while no page is open. */
export const sitePage = (): SitePage | undefined => currentSite();
