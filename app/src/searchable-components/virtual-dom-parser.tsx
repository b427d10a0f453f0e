import { cloneElement, isValidElement, type ReactElement, type ReactNode } from 'react';
import { VirtualDOMUtils, type VirtualStep } from '../virtual-dom-utils';
import { SearchMatch } from './search-match';
import { UnifiedDOMParser, type FoundMatch, type Replacements } from './unified-dom-parser';

const BLOCK_ELEMENTS: readonly unknown[] = ['br', 'p', 'blockquote', 'div', 'table', 'iframe'];

/** Marks matches in what a component gives back, before it is drawn. */
export class VirtualDOMParser extends UnifiedDOMParser<
  ReactNode,
  VirtualStep,
  ReactElement,
  ReactNode
> {
  /** There are none: each drawing starts with new elements. */
  override removeMatchesAndNormalize(root: ReactNode): ReactNode {
    return root;
  }

  override highlightSearch(
    root: ReactNode,
    replacements: Replacements<ReactNode, VirtualStep, ReactElement>,
  ): ReactNode {
    const highlight = (node: ReactNode): ReactNode => {
      if (Array.isArray(node)) return highlightAll(node, node);
      if (!isValidElement<{ readonly children?: ReactNode }>(node)) return node;
      const { children } = node.props;
      if (!children) return node;
      const list = Array.isArray(children) ? children : [children];
      return cloneElement(node, undefined, ...highlightAll(list, node));
    };
    // The pieces of a text stay in its place, or whatever follows it would be taken for something new.
    const highlightAll = (children: readonly ReactNode[], holder: ReactNode) =>
      children.map((child, index) => {
        const replaced = replacements.get(holder)?.find(({ node }) => node.childOffset === index);
        return replaced ? replaced.pieces : highlight(child);
      });
    return highlight(root);
  }

  protected override getWalker(root: ReactNode): Iterable<VirtualStep> {
    const pruneFn = ({ type }: ReactElement) => type === 'style';
    return VirtualDOMUtils.walk({ element: root, pruneFn });
  }

  protected override isTextNode({ element }: VirtualStep): boolean {
    return typeof element === 'string';
  }

  protected override textNodeLength({ element }: VirtualStep): number {
    return (element as string).length;
  }

  protected override textNodeContents({ element }: VirtualStep): string {
    return element as string;
  }

  protected override looksLikeBlockElement({ element }: VirtualStep): boolean {
    if (!isValidElement(element)) return false;
    return typeof element.type !== 'string' || BLOCK_ELEMENTS.includes(element.type);
  }

  protected override createMatchNode({ text, renderIndex, isCurrent }: FoundMatch): ReactElement {
    return (
      <SearchMatch
        key={renderIndex}
        regionId={this.regionId}
        renderIndex={renderIndex}
        className={isCurrent ? 'current-match' : ''}
      >
        {text}
      </SearchMatch>
    );
  }

  protected override textNodeKey({ parentNode }: VirtualStep): ReactNode {
    return parentNode;
  }
}
