/**
 * The text of a node's first text nodes, until it has more than `limit` characters: enough to compare
 * it with a short text. All the text of all nodes would take seconds in a large message.
 */
export function shortText(node: Node, limit: number): string {
  let text = '';
  const walker = node.ownerDocument!.createTreeWalker(node, NodeFilter.SHOW_TEXT);
  for (let part = isText(node) ? node : walker.nextNode(); part; part = walker.nextNode()) {
    text += (part as Text).data;
    if (text.length > limit) break;
  }
  return text;
}

/** Nothing to read: blank, or a line of dashes. */
export function isEmptyish(node: Node): boolean {
  return /^\s*(?:-+\s*)?$/.test(node.textContent ?? '');
}

export function isText(node: Node): node is Text {
  return node.nodeType === Node.TEXT_NODE;
}

export function isElement(node: Node): node is HTMLElement {
  return node.nodeType === Node.ELEMENT_NODE;
}

export const withoutBlanks = (text: string) => text.replace(/\s+/g, '');

export const removeAll = (nodes: Iterable<Node>) => {
  for (const node of nodes) (node as ChildNode).remove();
};
