/*
 * Clones its only child with the values that `getStateFromStores` returns and with the props it
 * doesn't use itself. The values are taken before the first render, again when the function or the
 * list of stores is a different one, and on each change a store tells of. Both are compared by
 * identity, so a caller that creates them while rendering makes it subscribe anew every time.
 */
import { Component, cloneElement, type ReactElement } from 'react';
import type { Listenable } from '../global/quenby-store';

export interface FluxContainerProps {
  readonly stores: readonly Listenable[];
  readonly getStateFromStores: () => object;
  readonly children: ReactElement<any>;
  /** Everything else is for the child. */
  readonly [forChild: string]: any;
}

interface FluxContainerState {
  readonly values: object;
  readonly source?: FluxContainerProps['getStateFromStores'];
  readonly stores?: readonly Listenable[];
}

/** Gives its child values from stores, and new ones whenever a store has changed. */
export class FluxContainer extends Component<FluxContainerProps, FluxContainerState> {
  static readonly displayName = 'FluxContainer';
  override state: FluxContainerState = { values: {} };
  private stopListening: readonly (() => void)[] = [];

  static getDerivedStateFromProps(props: FluxContainerProps, state: FluxContainerState) {
    const { getStateFromStores: source, stores } = props;
    if (state.source === source && state.stores === stores) return null;
    // Merged, not replaced: a value that the new function no longer returns stays.
    return { source, stores, values: { ...state.values, ...source() } };
  }

  override componentDidMount() {
    this.listen();
  }

  override componentDidUpdate({ stores, getStateFromStores }: FluxContainerProps) {
    const { props } = this;
    if (stores !== props.stores || getStateFromStores !== props.getStateFromStores) this.listen();
  }

  override componentWillUnmount() {
    this.stop();
  }

  override render() {
    const { children, stores: _, getStateFromStores: _1, ...forChild } = this.props;
    // Values from the stores win over props of the same name.
    return cloneElement(children, { ...forChild, ...this.state.values });
  }

  private listen() {
    // Without this the former subscriptions would go on updating beside the new ones.
    this.stop();
    const update = () =>
      this.setState(({ values }, { getStateFromStores }) => ({
        values: { ...values, ...getStateFromStores() },
      }));
    this.stopListening = this.props.stores.map(store => store.listen(update));
  }

  private stop() {
    for (const stop of this.stopListening) stop();
  }
}
