/*
 * Renders the components that ComponentRegistry finds for a matching descriptor side by side in a
 * Flexbox, ahead of its own children. lookUp puts them into state at construction, or 400 ms after
 * mounting when deferred, and again when the registry tells of a change or matching becomes
 * another. Components that need a container get a boundary each, so that the failure of one leaves
 * its neighbours standing.
 */
import { Component, type CSSProperties } from 'react';
import { isEqual } from '../flux/models/utils/equality';
import {
  ComponentRegistry,
  type ComponentDescriptor,
  type RegisteredComponent,
} from '../registries/component-registry';
import { Flexbox, type FlexboxProps } from './flexbox';
import {
  InjectedComponentErrorBoundary,
  needsContainer,
  QuietErrorBoundary,
} from './injected-component-error-boundary';
import { InjectedComponentLabel } from './injected-component-label';

export interface InjectedComponentSetProps extends FlexboxProps {
  readonly matching: ComponentDescriptor;
  /** What each component is given. */
  readonly exposedProps?: Readonly<Record<string, unknown>>;
  readonly matchLimit?: number;
  /** Whether there is room to say that a component has failed. Otherwise it is left out. */
  readonly containersRequired?: boolean;
  /** Waits until the view around it has been drawn. */
  readonly deferred?: boolean;
  readonly direction?: CSSProperties['flexDirection'];
}

interface InjectedComponentSetState {
  readonly components: readonly RegisteredComponent[];
  readonly visible: boolean;
}

const DEFERRED_MS = 400;

/** Shows all components that packages have registered for this place. */
export class InjectedComponentSet extends Component<
  InjectedComponentSetProps,
  InjectedComponentSetState
> {
  static readonly displayName = 'InjectedComponentSet';
  private stopListening?: () => void;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(props: InjectedComponentSetProps) {
    super(props);
    this.state = props.deferred ? { components: [], visible: false } : this.lookUp();
  }

  override componentDidMount() {
    if (!this.props.deferred) {
      this.listen();
      return;
    }
    // Registrations made in the meantime need no listener, as the look-up finds them when the time
    // is up.
    this.timer = setTimeout(() => {
      this.setState(this.lookUp());
      this.listen();
    }, DEFERRED_MS);
  }

  override componentDidUpdate({ matching }: InjectedComponentSetProps) {
    // Compared by content, because a parent may write the descriptor inline and so pass a new but
    // equal object at each render. Each of those would otherwise cost a second render.
    if (!isEqual(matching, this.props.matching)) this.setState(this.lookUp());
  }

  override componentWillUnmount() {
    // A deferred set that goes within the 400 ms has a timer but no listener yet. Left running,
    // the timer would start listening for a set that is gone.
    clearTimeout(this.timer);
    this.stopListening?.();
  }

  override render() {
    // matchLimit is taken out here only to keep it from reaching Flexbox with passedOn.
    const { matching, children, className, matchLimit: _, ...others } = this.props;
    const { exposedProps, containersRequired = true, deferred, direction, ...passedOn } = others;
    const { components, visible } = this.state;
    const classes = [
      className,
      visible && 'injected-region-visible',
      deferred && 'display-deferrable',
      deferred && components.length === 0 && 'deferred',
    ];
    return (
      <Flexbox
        {...passedOn}
        className={classes.filter(Boolean).join(' ')}
        direction={direction ?? 'row'}
      >
        {visible && <InjectedComponentLabel matching={matching} {...exposedProps} />}
        {components.map(Injected => {
          const { displayName } = Injected;
          // Without a boundary of its own, a failure here goes up to the nearest one around the
          // set.
          if (!needsContainer(Injected)) return <Injected key={displayName} {...exposedProps} />;
          const Boundary = containersRequired ? InjectedComponentErrorBoundary : QuietErrorBoundary;
          return (
            <Boundary key={displayName} name={displayName ?? Injected.name}>
              <Injected {...exposedProps} />
            </Boundary>
          );
        })}
        {visible && <span style={{ clear: 'both' }} />}
        {children}
      </Flexbox>
    );
  }

  private listen() {
    this.stopListening = ComponentRegistry.listen(() => this.setState(this.lookUp()));
  }

  private lookUp(): InjectedComponentSetState {
    // Without a limit, slice(0, undefined) keeps the whole list.
    const { matching, matchLimit } = this.props;
    return {
      components: ComponentRegistry.findComponentsMatching(matching).slice(0, matchLimit),
      visible: ComponentRegistry.showComponentRegions(),
    };
  }
}
