import { Fragment, createRef, type FragmentInstance } from 'react';
import { mostImportantElement } from '../focusable-elements';
import { rootElementOf } from '../root-element';
import { withFactsOf, type DecoratedClass } from './component-facts';

export interface AutoFocusesOptions {
  readonly onMount?: boolean;
  readonly onUpdate?: boolean;
}

/** Puts the focus into the component when it appears. It may also ask for that later. */
export function AutoFocuses(
  ComposedComponent: DecoratedClass,
  { onMount = true, onUpdate = true }: AutoFocusesOptions = {},
): DecoratedClass {
  class AutoFocusing extends ComposedComponent {
    private readonly content = createRef<FragmentInstance>();

    override componentDidMount() {
      if (onMount) this.focusElementWithTabIndex();
    }

    override componentDidUpdate() {
      if (onUpdate) this.focusElementWithTabIndex();
    }

    override componentWillUnmount() {}

    readonly focusElementWithTabIndex = () => {
      const root = rootElementOf(this.content.current);
      if (!root || root.contains(document.activeElement)) return;
      root.focus();
      if (document.activeElement === root) return;
      const wanted = root.querySelector<HTMLElement>('[autofocus]') ?? mostImportantElement(root);
      wanted?.focus();
    };

    override render() {
      return (
        <Fragment ref={this.content}>
          <ComposedComponent
            {...this.props}
            focusElementWithTabIndex={this.focusElementWithTabIndex}
          />
        </Fragment>
      );
    }
  }
  return withFactsOf(ComposedComponent, AutoFocusing);
}
