import { isElement, isEmptyish, isText } from './node-text';

const REMOVABLE = ['BR', 'P', 'DIV', 'SPAN', 'HR'];

/** Takes empty lines off the end of a document, also inside the elements that stand last. */
export function removeUnnecessaryWhitespace({ body, documentElement }: Document): void {
  if (!body) return;
  while (isBreak(body.lastChild) && isBreak(body.lastChild.previousSibling)) {
    body.lastChild.remove();
  }
  let last: Element = body;
  while (last.lastElementChild) last = last.lastElementChild;
  for (let node = last.parentElement; node; node = node.parentElement) {
    removeTrailing(node);
    if (node === documentElement) return;
  }
}

function removeTrailing(parent: Node): void {
  for (let last = parent.lastChild; last; last = parent.lastChild) {
    if (isElement(last) && REMOVABLE.includes(last.nodeName)) {
      removeTrailing(last);
      if (last.childElementCount > 0) return;
    } else if (!isText(last)) {
      return;
    }
    if (!isEmptyish(last)) return;
    last.remove();
  }
}

function isBreak(node: Node | null): node is HTMLBRElement {
  return node?.nodeName === 'BR';
}
