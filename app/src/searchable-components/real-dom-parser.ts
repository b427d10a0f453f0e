import { DOMUtils } from '../dom-utils';
import { UnifiedDOMParser, type FoundMatch, type Replacements } from './unified-dom-parser';

type Root = Element | Document;

/** Marks matches in a live document, whose whole text is one run: words may go on in another element. */
export class RealDOMParser extends UnifiedDOMParser<Root, Text, Element, Text> {
  override removeMatchesAndNormalize(root: Root): Root {
    const matches = root.querySelectorAll('search-match');
    for (const match of matches) DOMUtils.unwrapNode(match);
    if (matches.length > 0) root.normalize();
    return root;
  }

  override highlightSearch(root: Root, replacements: Replacements<Text, Text, Element>): Root {
    for (const [text, [replacement]] of replacements) text.replaceWith(...replacement!.pieces);
    return root;
  }

  protected override *getWalker(root: Root): Iterable<Text> {
    const texts = ownerOf(root).createTreeWalker(root, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      if (text.parentElement?.localName !== 'style') yield text;
    }
  }

  protected override isTextNode(): boolean {
    return true;
  }

  protected override textNodeLength(text: Text): number {
    return text.length;
  }

  protected override textNodeContents(text: Text): string {
    return text.data;
  }

  protected override looksLikeBlockElement(): boolean {
    return false;
  }

  protected override createMatchNode(match: FoundMatch, { ownerDocument }: Text): Element {
    const element = ownerDocument.createElement('search-match');
    element.setAttribute('data-region-id', this.regionId);
    element.setAttribute('data-render-index', String(match.renderIndex));
    element.className = match.isCurrent ? 'current-match' : '';
    element.textContent = match.text;
    return element;
  }

  protected override textNodeKey(text: Text): Text {
    return text;
  }
}

function ownerOf(root: Root): Document {
  return root.ownerDocument ?? (root as Document);
}
