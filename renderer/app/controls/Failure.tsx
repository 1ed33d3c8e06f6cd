import type { ReactNode } from 'react';
import { Button } from './Button';

interface FailureProps {
  /** What did not work, in one line. */
  children: ReactNode;
  onRetry?: () => void;
  retryLabel?: string;
}

/** Stands where the thing would stand that could not be shown; everything around it goes on. */
export const Failure = ({ children, onRetry, retryLabel = 'Try again' }: FailureProps) => (
  <div className="empty" role="alert">
    <p>{children}</p>
    {onRetry && <Button onClick={onRetry}>{retryLabel}</Button>}
  </div>
);
