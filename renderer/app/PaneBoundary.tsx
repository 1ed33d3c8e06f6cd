import { messageOf } from '@brenvik/shared-types/result';
import type { ReactNode } from 'react';
import { Button } from './controls/Button';
import { ErrorBoundary } from './ErrorBoundary';

interface PaneBoundaryProps {
  /** The title of what it guards. */
  label: string;
  children: ReactNode;
}

/** A pane that fails says so in its own place; the others go on. */
export const PaneBoundary = ({ label, children }: PaneBoundaryProps) => (
  <ErrorBoundary
    fallback={(error, retry) => (
      <div className="empty" role="alert">
        <h2 className="title">{label} stopped</h2>
        <p>{messageOf(error)}</p>
        <Button onClick={retry}>Try again</Button>
      </div>
    )}
  >
    {children}
  </ErrorBoundary>
);
