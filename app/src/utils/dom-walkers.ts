/** Lazy walks over a document: a caller that stops early never visits the rest. */

/** What a tree walker rooted at `root` accepts, without the root itself. */
function* walk(root: Node, whatToShow?: number, filter?: NodeFilter | null): Generator<Node> {
  const walker = document.createTreeWalker(root, whatToShow, filter);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) yield node;
}

/** Every node from the last to the first, the given one at the end. */
function* walkBackwards(node: Node | null | undefined): Generator<Node> {
  if (!node) return;
  for (let child = node.lastChild; child; child = child.previousSibling)
    yield* walkBackwards(child);
  yield node;
}

export const DOMWalkers = { walk, walkBackwards };
