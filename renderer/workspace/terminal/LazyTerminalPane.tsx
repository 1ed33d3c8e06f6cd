import { lazy, Suspense } from 'react';
import { Loading } from '../../app/controls/Loading';
import type { TerminalPaneProps } from './TerminalPane';

const Pane = lazy(() => import('./terminalModule'));

/** The pane for whoever shows terminals. The emulator is loaded with the first one. */
export const LazyTerminalPane = (props: TerminalPaneProps) => (
  <Suspense fallback={<Loading>Starting a shell…</Loading>}>
    <Pane {...props} />
  </Suspense>
);
