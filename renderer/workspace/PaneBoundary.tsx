import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Button } from '../app/controls/Button';

interface PaneBoundaryProps {
  /** The title of what it guards. */
  label: string;
  children: ReactNode;
}

/** A pane that fails says so in its own place; the others go on. */
export class PaneBoundary extends Component<PaneBoundaryProps, { failure?: unknown }> {
  override state: { failure?: unknown } = {};

  static getDerivedStateFromError(failure: unknown) {
    return { failure };
  }
  override componentDidCatch(failure: unknown, { componentStack }: ErrorInfo) {
    console.error(`[${this.props.label}] pane crashed`, failure, componentStack);
  }
  override render() {
    const { failure } = this.state;
    if (failure === undefined) return this.props.children;
    return (
      <div className="empty" role="alert">
        <h2 className="title">{this.props.label} stopped</h2>
        <p>{failure instanceof Error ? failure.message : String(failure)}</p>
        <Button onClick={() => this.setState({ failure: undefined })}>Try again</Button>
      </div>
    );
  }
}
