import { isElement, isText, removeAll, shortText } from './node-text';
import { removeUnnecessaryWhitespace } from './trailing-whitespace';

const FOOTERS = [
  /^Confidentiality Notice/i,
  /strictly confidential/i,
  /This email message is/i,
  /You received this message because/i,
];

const MOST_FOOTERS = 21;

/** Takes legal notices and the like off the end of a message, with the empty lines before them. */
export function removeTrailingFooters(document: Document): void {
  for (let count = 0; count < MOST_FOOTERS; count++) {
    const footer = findTrailingFooter(document);
    if (!footer) return;
    removeAll(footer);
    removeUnnecessaryWhitespace(document);
  }
}

/** Looks at what stands last, from the outside inwards. */
function findTrailingFooter(document: Document): Node[] | null {
  for (let node: Node | null = document.body; node; node = nextToLookAt(node)) {
    if (isText(node)) {
      const text = node.data.trim();
      if (FOOTERS.some(footer => footer.test(text))) return [node];
    } else if (isElement(node) && node.matches('div.gmail_signature')) {
      return [node];
    }
    const link = node.previousSibling;
    const invitation = link?.previousSibling;
    if (
      invitation &&
      shortText(node, 100).trim() === '.' &&
      shortText(invitation, 1000).trim().startsWith('To unsubscribe')
    ) {
      return [node, link, invitation];
    }
  }
  return null;
}

function nextToLookAt(node: Node): Node | null {
  const isEmptyLeaf = !node.hasChildNodes() && !node.textContent?.trim();
  return isEmptyLeaf ? node.previousSibling : node.lastChild;
}
