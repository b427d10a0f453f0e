import { Node, Text, type Ancestor, type Descendant, type NodeEntry, type Point } from 'slate';
import type { Message } from '../../flux/models/message';
import {
  isBlock,
  isLeafBlock,
  isVoid,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import { stringData } from './editor-plugin';
import type { EditorValue } from './editor-value';
import { endOfReplyText } from './plaintext';

export const BLOCKQUOTE_TYPE = 'blockquote';

type Document = Pick<EditorValue, 'children'>;

/** Also the line that announces a quote, and a forwarded message: they are known by their class. */
export function isQuoteNode(node: unknown): node is EditorElement {
  if (!isBlock(node)) return false;
  return (
    node.type === BLOCKQUOTE_TYPE || stringData(node.data, 'className').includes('gmail_quote')
  );
}

export function isSignatureNode(node: unknown): boolean {
  return isBlock(node) && stringData(node.data, 'html').startsWith('<signature');
}

/** Every node that has children, each before its own, with the document first. */
export function allNodesInBFSOrder(value: Document): Ancestor[] {
  return [...nodesWithChildren(value)].map(([node]) => node);
}

function* nodesWithChildren(value: Document): Generator<NodeEntry<Ancestor>> {
  for (const entry of Node.nodes(value as unknown as Ancestor)) {
    if ('children' in entry[0]) yield entry as NodeEntry<Ancestor>;
  }
}

/** The document itself when it has no quote, or begins with one. */
export function lastUnquotedNode(value: Document): Ancestor {
  let last = value as unknown as Ancestor;
  for (const [node] of nodesWithChildren(value)) {
    if (isQuoteNode(node)) return last;
    last = node;
  }
  return value as unknown as Ancestor;
}

/** Where the text of a reply ends: signatures and tables between it and the quote take no text. */
export function endOfReply(editor: LiveEditor): Point {
  const lines: NodeEntry<Ancestor>[] = [];
  let isAboveSignature = false;
  for (const entry of nodesWithChildren(editor)) {
    const [node, path] = entry;
    if (isQuoteNode(node)) break;
    const [text] = node.children;
    // What was begun as plain text elsewhere, with a picture beside it, quotes by marks alone.
    if (Text.isText(text) && /^> /m.test(text.text)) {
      return { path: [...path, 0], offset: endOfReplyText(text.text) };
    }
    if (isSignatureNode(node)) isAboveSignature = true;
    if (!isLeafBlock(node) || isVoid(node)) continue;
    lines.push(entry);
    isAboveSignature = false;
  }
  // An empty line keeps the signature apart from the text.
  const isGap = isAboveSignature && lines.length > 1 && Node.string(lines.at(-1)![0]) === '';
  return editor.end(lines.at(isGap ? -2 : -1)?.[1] ?? []);
}

export function removeQuotedText(editor: LiveEditor): void {
  editor.withoutNormalizing(() => {
    for (;;) {
      const quote = [...nodesWithChildren(editor)].find(([node]) => isQuoteNode(node));
      if (!quote) return;
      editor.removeNodes({ at: quote[1] });
    }
  });
}

/** What was found out about a node stays true, and most nodes are the same after every key. */
export function remembered(find: (node: Descendant) => boolean): (node: Descendant) => boolean {
  const answers = new WeakMap<Descendant, boolean>();
  return node => {
    let answer = answers.get(node);
    if (answer === undefined) answers.set(node, (answer = find(node)));
    return answer;
  };
}

const isBlockquote = (node: Descendant) => isBlock(node) && node.type === BLOCKQUOTE_TYPE;

const holdsBlockquote = remembered(
  node => isBlockquote(node) || ('children' in node && node.children.some(holdsBlockquote)),
);

const hasText = remembered(node => Node.string(node) !== '');

const holdsTextAfterQuote = remembered(
  node => 'children' in node && isTextAfterQuote(node.children),
);

function isTextAfterQuote(nodes: readonly Descendant[]): boolean {
  const firstQuote = nodes.findIndex(isBlockquote);
  if (firstQuote !== -1 && nodes.slice(firstQuote + 1).some(hasText)) return true;
  return nodes.some(node => !isBlockquote(node) && holdsTextAfterQuote(node));
}

export function hasBlockquote(value: Document): boolean {
  return value.children.some(holdsBlockquote);
}

/** Whether the person writes below or between what they quote. */
export function hasNonTrailingBlockquote(value: Document): boolean {
  return isTextAfterQuote(value.children);
}

/** @param draft with its body as the editor shows it */
export function hideQuotedTextByDefault(
  draft: Pick<Message, 'isForwarded'> & { readonly bodyEditorState: Document },
): boolean {
  return !draft.isForwarded() && !hasNonTrailingBlockquote(draft.bodyEditorState);
}
