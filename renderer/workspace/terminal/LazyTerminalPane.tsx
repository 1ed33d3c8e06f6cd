import { Loading } from '../../app/controls/Loading';
import { loadOnUse } from '../../app/loadOnUse';
import type { TerminalPaneProps } from './TerminalPane';

/** The terminal pane for all other features. The emulator is loaded with the first pane. */
export const LazyTerminalPane = loadOnUse<TerminalPaneProps>(
  async () => (await import('./terminalModule')).default,
  <Loading>Starting a shell…</Loading>,
);
