import { Component, type ReactNode, Suspense } from 'react';
import { bridge } from './bridge';
import { Failure } from './controls/Failure';
import { Loading } from './controls/Loading';

interface ScreenBoundaryProps {
  /** As it stands in a sentence: "the settings". */
  name: string;
  children: ReactNode;
}

/** A screen that is still loading, or that has failed, says so in its own place; the rest of the window goes on. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError(error: unknown) {
    return { error };
  }

  override componentDidCatch(error: unknown) {
    const { message, name, stack } = error instanceof Error ? error : new Error(String(error));
    bridge.telemetry
      ?.reportError?.({ message, name, stack, source: 'renderer' })
      ?.catch(() => undefined);
  }

  override render() {
    const { name, children } = this.props;
    if ('error' in this.state) {
      return (
        <Failure retryLabel="Reload window" onRetry={() => location.reload()}>
          Something went wrong in {name}.
        </Failure>
      );
    }
    return <Suspense fallback={<Loading>Loading {name}…</Loading>}>{children}</Suspense>;
  }
}
