import type { ArgumentKinds } from './argumentKinds';

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}
export interface BrowserState {
  readonly url: string;
  readonly title: string;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly loading: boolean;
  readonly devtoolsOpen: boolean;
}
/** `text` is one sentence for the caller. */
export interface BrowserReply {
  readonly ok: boolean;
  readonly text: string;
}
/** The values of cookies are never included. */
export interface BrowserCookieRow {
  readonly name: string;
  readonly domain: string;
  readonly path: string;
  readonly secure: boolean;
  readonly httpOnly: boolean;
  readonly session: boolean;
  readonly expires: number | null;
}
export interface CookieListing {
  readonly ok: boolean;
  readonly host: string;
  readonly cookies: readonly BrowserCookieRow[];
}

export interface BrowserRequests {
  /** Without an address, opens the project's running development server. */
  'browser:navigate': (url?: string) => BrowserReply;
  'browser:control': (
    action: 'back' | 'forward' | 'reload' | 'stop' | 'devtools' | 'close',
  ) => BrowserReply;
  'browser:status': () => BrowserState;
  'browser:cookies': () => CookieListing;
  'browser:clearData': () => BrowserReply;
}
export interface BrowserMessages {
  /** The positions of the browser tab and its developer tools on the page. */
  'browser:bounds': (rect: Rectangle, visible: boolean, devtools: Rectangle | null) => void;
}
export interface BrowserEvents {
  'browser:state': [state: BrowserState];
  'browser:opened': [url: string];
  'browser:closed': [];
}

export const browserArguments: ArgumentKinds<BrowserRequests & BrowserMessages> = {
  'browser:navigate': ['text?'],
  'browser:control': ['any'],
  'browser:status': [],
  'browser:cookies': [],
  'browser:clearData': [],
  'browser:bounds': ['record', 'flag', 'record|null'],
};
