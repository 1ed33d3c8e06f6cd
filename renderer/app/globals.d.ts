import type { Bridge, WebConnectionControl } from '@brenvik/shared-types';

declare global {
  /** Installed before any script of the page. Import `bridge` from `app/bridge` instead. */
  var bridge: Bridge | undefined;
  /** The same object, under the name that scripts and tests use. */
  var platform: Bridge | undefined;
  /** Set by the web client's page before any other script runs. */
  var __brenvikWeb: boolean | undefined;
  /** In the web client. Use `useWebConnection`. */
  var __brenvikConnection: WebConnectionControl | undefined;
}
