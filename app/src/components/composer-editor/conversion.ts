import BaseBlockPlugins from './base-block-plugins';
import BaseMarkPlugins from './base-mark-plugins';
import type { ComposerEditorPlugin } from './editor-plugin';
import { valueOf, type EditorValue } from './editor-value';
import EmojiPlugins from './emoji-plugins';
import GrammarCheckPlugins from './grammar-check-plugins';
import { parseBody } from './html/parse-body';
import { readDocument } from './html/read-document';
import { HtmlWriter } from './html/write-html';
import { writePlainText } from './html/write-plain-text';
import InlineAttachmentPlugins from './inline-attachment-plugins';
import LinkPlugins from './link-plugins';
import MarkdownPlugins from './markdown-plugins';
import TemplatePlugins from './template-plugins';
import UneditablePlugins, { isUneditable } from './uneditable-plugins';

export { schema } from './document-model';

/**
 * All that the editor can do. The order decides who sees a key first, who reads an element first and
 * how the toolbar is arranged: marks look for links and blocks among the rules behind them, and
 * pictures of the draft are picked out before all others become uneditable.
 */
export const plugins: readonly ComposerEditorPlugin[] = [
  ...InlineAttachmentPlugins,
  ...UneditablePlugins,
  ...BaseMarkPlugins,
  ...TemplatePlugins,
  ...EmojiPlugins,
  ...GrammarCheckPlugins,
  ...LinkPlugins,
  ...BaseBlockPlugins,
  ...MarkdownPlugins,
];

const writer = new HtmlWriter(plugins);

export function convertFromHTML(html?: string | null): EditorValue {
  return valueOf(readDocument(parseBody(html ?? '', isUneditable), plugins));
}

export function convertToHTML(value?: Pick<EditorValue, 'children'> | null): string {
  return value ? writer.write(value.children) : '';
}

export function convertToPlainText(value?: Pick<EditorValue, 'children'> | null): string {
  return value ? writePlainText(value.children) : '';
}

const CONTENT = new Set(['text', 'href', 'html', 'contentId', 'className']);

/** For error reports: how a document is built, without its words. */
export function convertToShapeWithoutContent(value: unknown): string {
  const masked = (key: string, part: unknown) =>
    CONTENT.has(key) && typeof part === 'string' ? 'X'.repeat(part.length) : part;
  try {
    return JSON.stringify(value, masked) ?? 'null';
  } catch {
    return JSON.stringify({ error: 'toJSON failed' });
  }
}
