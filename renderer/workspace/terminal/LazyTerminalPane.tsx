import { Loading } from '../../app/controls/Loading';
import { loadOnUse } from '../../app/loadOnUse';
import type { TerminalPaneProps } from './TerminalPane';

/** The pane for whoever shows terminals. The emulator is loaded with the first one. */
export const LazyTerminalPane = loadOnUse<TerminalPaneProps>(
  async () => (await import('./terminalModule')).default,
  <Loading>Starting a shell…</Loading>,
);
