import { Node, type Descendant } from 'slate';
import { hub } from '../../global/hub';
import { quenbySignatureRegex } from '../../patterns/markup';
import { isBlock } from './document-model';
import { stringData } from './editor-plugin';
import { sanitizeUneditableHtml } from './uneditable-html';

/** The tables and pictures that were pasted on this page, in clean HTML. */
const pasted = new Set<string>();

export function notePasted(blocks: readonly Descendant[]): void {
  for (const [node] of blocks.flatMap(block => [...Node.nodes(block)])) {
    const html = isBlock(node) && stringData(node.data, 'html');
    if (html) pasted.add(sanitizeUneditableHtml(html));
  }
}

/**
 * Whether the person has put it into the draft here, and not a message that is quoted there: pasted, or as one of their
 * signatures. Any message can say that it is one.
 */
export function isPutInHere(cleanHtml: string): boolean {
  if (pasted.has(cleanHtml)) return true;
  const id = quenbySignatureRegex().exec(cleanHtml)?.[1];
  const body = id && hub().SignatureStore.getSignatures()[id]?.body;
  if (!body) return false;
  return [body, `<div dir="rtl">${body}</div>`].some(
    text => cleanHtml === sanitizeUneditableHtml(`<signature id="${id}">${text}</signature>`),
  );
}
