import type { ReactNode } from 'react';
import { Failure } from './controls/Failure';
import { ErrorBoundary } from './ErrorBoundary';

interface ScreenBoundaryProps {
  /** As it stands in a sentence: "the settings". */
  name: string;
  children: ReactNode;
}

/** A screen that has failed says so in its own place; the rest of the window goes on. */
export const ScreenBoundary = ({ name, children }: ScreenBoundaryProps) => (
  <ErrorBoundary
    fallback={() => (
      <Failure retryLabel="Reload window" onRetry={() => location.reload()}>
        Something went wrong in {name}.
      </Failure>
    )}
  >
    {children}
  </ErrorBoundary>
);
