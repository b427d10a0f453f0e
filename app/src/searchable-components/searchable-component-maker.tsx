import { Fragment, createRef, type Component, type FragmentInstance, type ReactNode } from 'react';
import { rootElementOf } from '../components/root-element';
import { generateTempId } from '../flux/models/utils/temporary-ids';
import { SearchableComponentStore } from '../flux/stores/searchable-component-store';
import { VirtualDOMParser } from './virtual-dom-parser';

interface SearchState {
  readonly __searchTerm?: string | null;
  readonly __searchIndex?: number | null;
}

type ComponentClass = new (...args: any[]) => Component<any, any>;

/** What the search has to know of one mounted component. */
class SearchedComponent {
  readonly regionId = generateTempId();
  readonly content = createRef<FragmentInstance>();
  private stopListening?: () => void;

  constructor(private readonly component: Component<any, SearchState>) {}

  follow(): void {
    this.stopListening = SearchableComponentStore.listen(() =>
      this.component.setState({
        __searchTerm: SearchableComponentStore.getCurrentSearchData().searchTerm,
        __searchIndex: SearchableComponentStore.getCurrentRegionIndex(this.regionId),
      }),
    );
    this.register();
  }

  register(): void {
    const root = rootElementOf(this.content.current);
    if (root) SearchableComponentStore.registerSearchRegion(this.regionId, root);
  }

  dispose(): void {
    this.stopListening?.();
    SearchableComponentStore.unregisterSearchRegion(this.regionId);
  }

  /** @param tree what the component has given back */
  highlighted(tree: ReactNode): ReactNode {
    const { __searchTerm: term, __searchIndex: index } = this.component.state;
    const parser = new VirtualDOMParser(this.regionId);
    if (!term || !parser.matchesSearch(tree, term)) return tree;
    return parser.highlightSearch(tree, parser.getElementsWithNewMatchNodes(tree, term, index));
  }
}

/** Lets the search in the conversation find what a component itself draws. */
export class SearchableComponentMaker {
  /**
   * Changes the class and gives it back. It must have a state, and not draw again while that and its
   * properties are the same: the search looks at everything anew after each drawing.
   */
  static extend<Decorated extends ComponentClass>(component: Decorated): Decorated {
    const { prototype } = component;
    const { render } = prototype;
    const all = new WeakMap<Component, SearchedComponent>();
    const searched = (instance: Component) => {
      if (!all.has(instance)) all.set(instance, new SearchedComponent(instance));
      return all.get(instance)!;
    };
    addTo(prototype, 'componentDidMount', instance => searched(instance).follow());
    addTo(prototype, 'componentDidUpdate', instance => searched(instance).register());
    addTo(prototype, 'componentWillUnmount', instance => searched(instance).dispose());
    prototype.render = function (this: Component) {
      const region = searched(this);
      return <Fragment ref={region.content}>{region.highlighted(render.call(this))}</Fragment>;
    };
    return component;
  }
}

type Step = 'componentDidMount' | 'componentDidUpdate' | 'componentWillUnmount';

/** What the class does itself at this step comes first. */
function addTo(prototype: Component, step: Step, added: (instance: Component) => void): void {
  const own = prototype[step] as ((...args: unknown[]) => void) | undefined;
  prototype[step] = function (this: Component, ...args: unknown[]) {
    own?.apply(this, args);
    added(this);
  };
}
