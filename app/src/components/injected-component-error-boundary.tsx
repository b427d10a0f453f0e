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

/** Those that have failed in a row of a list, or another place without room for an explanation. */
const reported = new Set<string>();

interface QuietBoundaryProps extends PropsWithChildren {
  /** Of the component, for whoever reads the report. */
  readonly name: string;
}

/** Leaves a failed component out. In each row of a list it would fail anew, and is reported once. */
export class QuietErrorBoundary extends Component<
  QuietBoundaryProps,
  { readonly hasFailed: boolean }
> {
  static readonly displayName = 'QuietErrorBoundary';
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    const { name } = this.props;
    if (reported.has(name)) return;
    reported.add(name);
    AppEnv.reportError(error, { component: name });
  }

  override render() {
    return this.state.hasFailed ? null : this.props.children;
  }
}

/** False for a component that leaves its failures to the view around it. */
export function needsContainer(component: { readonly containerRequired?: boolean }): boolean {
  return component.containerRequired !== false;
}
