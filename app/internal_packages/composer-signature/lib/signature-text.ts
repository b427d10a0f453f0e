import { ComposerSupport } from 'quenby-component-kit';
import { RegExpUtils, type Signature } from 'quenby-exports';

/** Line breaks as they stand above a signature that needs no more room. */
const TRAILING_BREAK = /(?:<br\/>|<div><\/div>)$/;

/** Where the quoted message begins, or the text ends. What others have signed lies behind it. */
function quoteStart(body: string): number {
  const start = body.search(RegExpUtils.nativeQuoteStartRegex());
  return start === -1 ? body.length : start;
}

const signatureIdIn = (html: string) => RegExpUtils.quenbySignatureRegex().exec(html)?.[1] ?? null;

export function currentSignatureId(body: string): string | null {
  return signatureIdIn(body.slice(0, quoteStart(body)));
}

/** As `currentSignatureId`, without writing the whole draft as HTML first. */
export function currentSignatureIdInDocument(
  value: Pick<ComposerSupport.EditorValue, 'children'>,
): string | null {
  const { allNodesInBFSOrder, isQuoteNode } = ComposerSupport.BaseBlockPlugins;
  const nodes = allNodesInBFSOrder(value);
  const quote = nodes.findIndex(isQuoteNode);
  const signature = nodes
    .slice(0, quote === -1 ? undefined : quote)
    .map(node => ('data' in node ? String(node.data?.html ?? '') : ''))
    .find(html => html.startsWith('<signature '));
  return signature === undefined ? null : signatureIdIn(signature);
}

/** The body with this signature above the quote, in place of the one that it has. */
export function applySignature(
  body: string,
  signature?: Pick<Signature, 'id' | 'body'> | null,
): string {
  const start = quoteStart(body);
  const isSigned = currentSignatureId(body) !== null;
  const text = withoutSignature(body.slice(0, start));
  const quote = body.slice(start);
  if (!signature) return text + quote;
  const spacer = isSigned || countTrailingBreaks(text) >= 2 ? '' : '<br/>';
  const content = withDirection(signature.body);
  return `${text}${spacer}<signature id="${signature.id}">${content}</signature>${quote}`;
}

/** Within the element, which is only known without further attributes. */
function withDirection(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  return ComposerSupport.isRightToLeft(body.textContent) ? `<div dir="rtl">${html}</div>` : html;
}

/** Only the element itself goes: behind it there can be text, or a quote in which others have signed. */
function withoutSignature(text: string): string {
  const start = RegExpUtils.quenbySignatureRegex().exec(text)?.index;
  if (start === undefined) return text;
  const tags = /<(\/?)signature\b[^>]*>/g;
  tags.lastIndex = start;
  let depth = 0;
  for (let tag = tags.exec(text); tag; tag = tags.exec(text)) {
    depth += tag[1] ? -1 : 1;
    if (depth === 0) return text.slice(0, start) + text.slice(tags.lastIndex);
  }
  return text;
}

function countTrailingBreaks(text: string): number {
  let rest = text.trim();
  let count = 0;
  while (TRAILING_BREAK.test(rest)) {
    rest = rest.replace(TRAILING_BREAK, '').trim();
    count++;
  }
  return count;
}
