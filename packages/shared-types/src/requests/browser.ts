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
/** `text` is one sentence for whoever asked. */
export interface BrowserReply {
  readonly ok: boolean;
  readonly text: string;
}
/** Never a cookie's value. */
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
  /** An empty address is the project's running dev server. */
  'browser:navigate': (url?: string) => BrowserReply;
  'browser:control': (
    action: 'back' | 'forward' | 'reload' | 'stop' | 'devtools' | 'close',
  ) => BrowserReply;
  'browser:status': () => BrowserState;
  'browser:cookies': () => CookieListing;
  'browser:clearData': () => BrowserReply;
}
export interface BrowserMessages {
  /** Where the tab and its inspector lie on the page. */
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
