import { Component } from 'react';
import type { Observable, Subscription } from 'rxjs';
import type { RegisteredComponent } from '../../registries/component-registry';
import { withFactsOf, type DecoratedClass } from './component-facts';

export interface ListensToObservableOptions<Value> {
  readonly getObservable: (props: any) => Observable<Value>;
  /** Also asked before there is a value. */
  readonly getStateFromObservable: (value: Value | null, context: { props: any }) => object;
}

/** Gives the component values from an observable. Its own properties win over them. */
export function ListensToObservable<Value>(
  ComposedComponent: RegisteredComponent,
  { getObservable, getStateFromObservable }: ListensToObservableOptions<Value>,
): DecoratedClass {
  class ListeningToObservable extends Component<any, any> {
    override state = getStateFromObservable(null, { props: this.props });
    private subscription?: Subscription;

    override componentDidMount() {
      this.subscribe();
    }

    override componentDidUpdate(formerProps: object) {
      // Another object each time the parent draws it anew, and the same when only a value came.
      if (formerProps !== this.props) this.subscribe();
    }

    override componentWillUnmount() {
      this.subscription?.unsubscribe();
    }

    override render() {
      return <ComposedComponent {...this.state} {...this.props} />;
    }

    private subscribe() {
      this.subscription?.unsubscribe();
      this.subscription = getObservable(this.props).subscribe(value =>
        this.setState(getStateFromObservable(value, { props: this.props })),
      );
    }
  }
  return withFactsOf(ComposedComponent, ListeningToObservable);
}
