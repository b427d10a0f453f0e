import { Component } from 'react';
import type { Listenable } from '../../global/quenby-store';
import type { RegisteredComponent } from '../../registries/component-registry';
import type { DecoratedClass } from './component-facts';

export interface ListensToFluxStoreOptions {
  readonly stores: readonly Listenable[];
  readonly getStateFromStores: (props: any) => object;
}

interface ListeningState {
  readonly values: object;
  /** The properties that the values were worked out for. */
  readonly valuesFor?: object;
}

/** Gives the component values from stores, which win over its own properties. */
export function ListensToFluxStore(
  ComposedComponent: RegisteredComponent,
  { stores, getStateFromStores }: ListensToFluxStoreOptions,
): DecoratedClass {
  return class ListeningToStores extends Component<any, ListeningState> {
    static readonly displayName = ComposedComponent.displayName;
    static readonly containerRequired = false;
    override state: ListeningState = { values: {} };
    private stopListening: readonly (() => void)[] = [];

    static getDerivedStateFromProps(props: object, { values, valuesFor }: ListeningState) {
      if (valuesFor === props) return null;
      return { valuesFor: props, values: { ...values, ...getStateFromStores(props) } };
    }

    override componentDidMount() {
      const update = () =>
        this.setState(({ values }, props) => ({
          values: { ...values, ...getStateFromStores(props) },
        }));
      this.stopListening = stores.map(store => store.listen(update));
    }

    override componentWillUnmount() {
      for (const stop of this.stopListening) stop();
    }

    override render() {
      return <ComposedComponent {...this.props} {...this.state.values} />;
    }
  };
}
