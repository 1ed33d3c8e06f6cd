/*
 * Swaps a subtree that throws while rendering for what `fallback` returns, and reports the error
 * once React has committed that fallback.
 */
import { Component, type ReactNode } from 'react';
import { reportError } from './boot/reportErrors';

interface ErrorBoundaryProps {
  children: ReactNode;
  /** Stands in place of what has failed. */
  fallback: (error: unknown, retry: () => void) => ReactNode;
}

export class ErrorBoundary extends Component<ErrorBoundaryProps, { failed?: { error: unknown } }> {
  override state: { failed?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    // Wrapped in an object, so that even a thrown `undefined` or `null` counts as failed.
    return { failed: { error } };
  }
  override componentDidCatch(error: unknown) {
    reportError(error);
  }
  override render() {
    const { failed } = this.state;
    if (!failed) return this.props.children;
    return this.props.fallback(failed.error, () => this.setState({ failed: undefined }));
  }
}
