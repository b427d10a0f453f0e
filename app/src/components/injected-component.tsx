/*
 * Renders the first component that ComponentRegistry finds for a matching descriptor, or else the
 * fallback, and stands in for it when methods are called. lookUp puts the choice into state at
 * construction, when the registry tells of a change and when matching becomes another; an update
 * that brings a different component calls onComponentDidChange. focus, blur and the names in
 * requiredMethods go through forward, which tries the component's instance first and its root
 * element second.
 */
import {
  Component,
  Fragment,
  createRef,
  type ComponentType,
  type CSSProperties,
  type FragmentInstance,
} from 'react';
import { isEqual } from '../flux/models/utils/equality';
import {
  ComponentRegistry,
  type ComponentDescriptor,
  type RegisteredComponent,
} from '../registries/component-registry';
import {
  InjectedComponentErrorBoundary,
  needsContainer,
} from './injected-component-error-boundary';
import { InjectedComponentLabel } from './injected-component-label';
import { rootElementOf } from './root-element';

export interface InjectedComponentProps {
  readonly matching: ComponentDescriptor;
  /** Shown when no package has anything for this place. */
  readonly fallback?: ComponentType<any>;
  /** What the component is given. */
  readonly exposedProps?: Readonly<Record<string, unknown>>;
  /** The component must have them, and they can be called on this one. */
  readonly requiredMethods?: readonly string[];
  readonly onComponentDidChange?: () => void;
  readonly className?: string;
  readonly style?: CSSProperties;
}

interface InjectedComponentState {
  readonly component?: RegisteredComponent;
  readonly visible: boolean;
}

/** Shows the component that a package has registered for this place. */
export class InjectedComponent extends Component<InjectedComponentProps, InjectedComponentState> {
  static readonly displayName = 'InjectedComponent';
  private readonly inner = createRef<any>();
  /**
   * Reaches the rendered elements without adding a wrapper to the page. forward finds the root
   * element through it.
   */
  private readonly content = createRef<FragmentInstance>();
  private stopListening?: () => void;

  constructor(props: InjectedComponentProps) {
    super(props);
    this.state = this.lookUp();
    // Reads the state set just above, and throws before anything is rendered.
    this.checkRequiredMethods();
    this.defineRequiredMethods();
  }

  override componentDidMount() {
    this.stopListening = ComponentRegistry.listen(() => this.setState(this.lookUp()));
    // A component inside a boundary is not told of at mounting. Its callback first runs when
    // another component takes its place.
    if (this.state.component && !needsContainer(this.state.component)) this.tellOfChange();
  }

  override componentDidUpdate(
    { matching }: InjectedComponentProps,
    { component }: InjectedComponentState,
  ) {
    this.defineRequiredMethods();
    // Compared by content, so that an equal descriptor written inline by the parent does not cause
    // a new look-up.
    if (!isEqual(matching, this.props.matching)) this.setState(this.lookUp());
    // The state set just above is not in place yet, so a component found that way is told of in
    // the update that follows.
    if (component !== this.state.component) this.tellOfChange();
  }

  override componentWillUnmount() {
    this.stopListening?.();
  }

  focus(): void {
    this.forward('focus');
  }

  blur(): void {
    this.forward('blur');
  }

  override render() {
    const { matching, exposedProps, fallback, className = '', style } = this.props;
    const { component, visible } = this.state;
    if (!component) return <div />;
    // fallback comes last and so wins over an exposed prop of that name.
    const given = { ...exposedProps, fallback };
    const regionClass = visible ? `${className} injected-region-visible` : className;
    const content = (
      <Fragment ref={this.content}>{this.renderComponent(given, regionClass)}</Fragment>
    );
    if (!visible) return content;
    return (
      <div className={regionClass} style={style}>
        {content}
        <InjectedComponentLabel matching={matching} {...given} />
        <span style={{ clear: 'both' }} />
      </div>
    );
  }

  private renderComponent(given: object, className: string) {
    const Injected = this.state.component!;
    // A function component has no instance to hold, so calls meant for it go to its element.
    const ref = isClass(Injected) ? { ref: this.inner } : {};
    // Such a component gets neither className nor style, and its failures go to the view around
    // it.
    if (!needsContainer(Injected)) return <Injected {...ref} {...given} />;
    return (
      // Another component must not inherit the failure of the one before.
      <InjectedComponentErrorBoundary key={Injected.displayName}>
        <Injected {...ref} {...given} className={className} style={this.props.style} />
      </InjectedComponentErrorBoundary>
    );
  }

  private lookUp(): InjectedComponentState {
    const { matching, fallback } = this.props;
    const [first, ...others] = ComponentRegistry.findComponentsMatching(matching);
    if (others.length > 0) {
      console.warn(
        `There are multiple components available for ${JSON.stringify(matching)}. <InjectedComponent> is only rendering the first one.`,
      );
    }
    // The fallback is kept like a registered component, so it is checked, rendered and called in
    // the same way.
    return { component: first ?? fallback, visible: ComponentRegistry.showComponentRegions() };
  }

  private checkRequiredMethods() {
    const { matching, requiredMethods = [] } = this.props;
    const { component } = this.state;
    if (!component) return;
    // No instance exists yet, so only the prototype can be asked. A method kept in a class field
    // is not found there, and an arrow function has no prototype at all.
    const missing = requiredMethods.find(name => typeof component.prototype?.[name] !== 'function');
    if (!missing) return;
    throw new Error(
      `${component.name} must implement method ${missing} when registering for ${JSON.stringify(matching)}`,
    );
  }

  private defineRequiredMethods() {
    for (const name of this.props.requiredMethods ?? []) {
      // Set on this instance, so that a parent can call them through its ref. The target is looked
      // up at each call and thus follows a change of component.
      Object.assign(this, { [name]: (...args: unknown[]) => this.forward(name, ...args) });
    }
  }

  /** To the component when it can do it, else to its element. */
  private forward(name: string, ...args: unknown[]) {
    const { current } = this.inner;
    const target: any =
      typeof current?.[name] === 'function' ? current : rootElementOf(this.content.current);
    // A call that neither target can take is dropped silently, and results are not handed back.
    if (typeof target?.[name] === 'function') target[name](...args);
  }

  private tellOfChange() {
    this.props.onComponentDidChange?.();
  }
}

function isClass(component: RegisteredComponent): boolean {
  return Boolean(component.prototype?.isReactComponent);
}
