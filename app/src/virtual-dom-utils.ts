import { isValidElement, type ReactElement, type ReactNode } from 'react';

/** Whether the children of an element stay out of a walk. */
export type PruneElement = (element: ReactElement<ElementProps>) => boolean;

export interface VirtualStep {
  readonly element: ReactNode;
  readonly parentNode?: ReactNode;
  readonly childOffset?: number;
}

type ElementProps = { readonly children?: ReactNode };

/** Visits a tree of elements, depth first: what a component gave back, before it is drawn. */
function* walk({
  element,
  parentNode,
  childOffset,
  pruneFn = () => true,
}: VirtualStep & { readonly pruneFn?: PruneElement }): Generator<VirtualStep> {
  yield { element, parentNode, childOffset };
  if (Array.isArray(element)) {
    yield* walkList(element, element, pruneFn);
    return;
  }
  if (!isValidElement<ElementProps>(element) || pruneFn(element)) return;
  const { children } = element.props;
  if (!children) return;
  if (typeof children === 'string') {
    yield { element: children, parentNode: element, childOffset: 0 };
  } else if (Array.isArray(children) && children.length > 0) {
    yield* walkList(children, element, pruneFn);
  } else {
    yield* walk({ element: children, parentNode: element, childOffset: 0, pruneFn });
  }
}

function* walkList(
  list: readonly ReactNode[],
  parentNode: ReactNode,
  pruneFn: PruneElement,
): Generator<VirtualStep> {
  for (const [childOffset, element] of list.entries()) {
    yield* walk({ element, parentNode, childOffset, pruneFn });
  }
}

export const VirtualDOMUtils = { walk };
