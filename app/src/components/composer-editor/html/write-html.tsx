import { Fragment, type ReactNode } from 'react';
import { Node, type Descendant } from 'slate';
import { DEFAULT_BLOCK, isBlock, type EditorElement, type EditorText } from '../document-model';
import type { ComposerEditorPlugin, HtmlRule } from '../editor-plugin';
import { isRightToLeft } from '../../../utils/right-to-left';
import { markupOf } from './markup';

const NO_BREAK_SPACE = '\u00a0';

/** Writes documents the way that other mail programs read them. */
export class HtmlWriter {
  private readonly rules: readonly HtmlRule[];
  /** A long quote is written once, and not with every change of the reply above it. */
  private readonly written = new WeakMap<Descendant, string>();

  constructor(plugins: readonly ComposerEditorPlugin[]) {
    this.rules = plugins.flatMap(({ rules = [] }) => rules);
  }

  write(blocks: readonly Descendant[]): string {
    return blocks.map(block => this.writtenBlock(block)).join('');
  }

  private writtenBlock(block: Descendant): string {
    let html = this.written.get(block);
    if (html === undefined) {
      html = markupOf(this.node(block));
      this.written.set(block, html);
    }
    return html;
  }

  private node(node: Descendant): ReactNode {
    if ('text' in node) return this.text(node);
    const children = contentOf(node).map(child => this.node(child));
    return this.firstOf(node.type, rule => rule.serializeNode?.(node, children));
  }

  private text({ text, marks = [] }: EditorText): ReactNode {
    return marks.reduce<ReactNode>(
      (content, mark) => this.firstOf(mark.type, rule => rule.serializeMark?.(mark, content)),
      writtenText(text),
    );
  }

  private firstOf(type: string, write: (rule: HtmlRule) => ReactNode): ReactNode {
    for (const rule of this.rules) {
      const result = write(rule);
      if (result !== undefined) return result;
    }
    throw new Error(`HtmlWriter::write - nothing writes "${type}"`);
  }
}

/** The only paragraph of a list item needs no element of its own. */
function contentOf(node: EditorElement): Descendant[] {
  if (node.type !== 'list_item') return node.children;
  const [first, ...others] = node.children;
  const isPlain = isBlock(first) && first.type === DEFAULT_BLOCK && !first.data;
  if (!isPlain || first.children.some(isBlock) || isRightToLeft(Node.string(first))) {
    return node.children;
  }
  const isFollowedByText = others.some(each => isBlock(each) && !/_list$/.test(each.type));
  return isFollowedByText ? node.children : [...first.children, ...others];
}

/** Columns of pasted text stay apart. Elsewhere a tab would look like one space. */
const TAB = ' '.repeat(4);

/** Browsers show only one of several spaces, and none at the start of a line. */
function writtenText(text: string): ReactNode {
  return text.split('\n').map((line, index) => (
    <Fragment key={index}>
      {index > 0 && <br />}
      {line
        .replaceAll('\t', TAB)
        .replace(/ {2,}/g, spaces => `${NO_BREAK_SPACE.repeat(spaces.length - 1)} `)
        .replace(/^ /, NO_BREAK_SPACE)
        .replace(/^\r$/, NO_BREAK_SPACE)
        .replace(/\r$/, '')}
    </Fragment>
  ));
}
