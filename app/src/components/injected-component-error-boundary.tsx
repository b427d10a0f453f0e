import { Component, type PropsWithChildren } from 'react';

interface ErrorBoundaryState {
  readonly error?: string;
}

/** Keeps a view in order when a component fails that some package has put into it. */
export class InjectedComponentErrorBoundary extends Component<
  PropsWithChildren,
  ErrorBoundaryState
> {
  static readonly displayName = 'InjectedComponentErrorBoundary';
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { error: (error as Partial<Error> | null)?.stack || String(error) };
  }

  override componentDidCatch(error: unknown) {
    AppEnv.reportError(error);
  }

  override render() {
    const { error } = this.state;
    if (error === undefined) return this.props.children;
    return (
      <div className="unsafe-component-exception">
        <div className="trace">{error}</div>
      </div>
    );
  }
}

/** False for a component that leaves its failures to the view around it. */
export function needsContainer(component: { readonly containerRequired?: boolean }): boolean {
  return component.containerRequired !== false;
}
