import { Range, type Descendant } from 'slate';
import { autoReplace, isTyping, type Replacement } from './auto-replace';
import { CODE_TYPE, setBlockType } from './block-changes';
import { DEFAULT_BLOCK, type LiveEditor } from './document-model';
import type { ComposerEditorPlugin } from './editor-plugin';
import { addMarkInRange, removeMarks } from './mark-changes';

/** Formats the text in the first group of a pattern and removes the signs around it. */
function formatFoundText(
  editor: LiveEditor,
  { run, before, after }: Replacement,
  type: string,
): Range {
  const found = (before?.[0] ?? '') + (after?.[0] ?? '');
  const text = (before?.[1] ?? after?.[1])!;
  const foundAt = run.offset - (before?.[0].length ?? 0);
  const start = foundAt + found.indexOf(text);
  const end = start + text.length;

  const formatted = editor.rangeRef(run.rangeOf(start, end), { affinity: 'inward' });
  editor.withoutNormalizing(() => {
    // From behind: what stands further on changes its place with each step.
    run.delete(end, foundAt + found.length);
    addMarkInRange(editor, { type }, formatted.current!);
    run.delete(foundAt, start);
  });
  return formatted.unref()!;
}

/** The texts into which a space has just been put, as they were then. */
const endedBySpace = new WeakMap<LiveEditor, readonly Descendant[]>();

/** Most people type the space that has been put in for them already. */
const SpaceIsThere: ComposerEditorPlugin = {
  onKeyDown(event, editor, next) {
    const isThere = endedBySpace.get(editor) === editor.children;
    if (event.key.length === 1) endedBySpace.delete(editor);
    if (event.key === ' ' && isThere && isTyping(event)) event.preventDefault();
    else next();
  },
};

/** The closing sign of a format. What is typed next does not have it. */
const closes = (type: string, sign: string, before: RegExp) =>
  autoReplace({
    trigger: [sign],
    ignoreIn: CODE_TYPE,
    before,
    change(editor, replacement) {
      editor.select(Range.end(formatFoundText(editor, replacement, type)));
      removeMarks(editor, type);
      editor.insertText(' ');
      endedBySpace.set(editor, editor.children);
    },
  });

/** The opening sign, typed in front of text that has its closing one already. */
const opens = (type: string, patterns: { readonly before?: RegExp; readonly after: RegExp }) =>
  autoReplace({
    trigger: ['*'],
    ignoreIn: CODE_TYPE,
    ...patterns,
    change(editor, replacement) {
      editor.select(Range.start(formatFoundText(editor, replacement, type)));
    },
  });

const startsCode = autoReplace({
  trigger: ['`'],
  onlyIn: DEFAULT_BLOCK,
  before: /^``$/,
  change(editor, { run }) {
    run.delete(0, run.offset);
    setBlockType(editor, CODE_TYPE);
  },
});

/**
 * In their order: text between single asterisks would also be found between two. Whoever calculates
 * "3*4*5" or marks a "price* " for a note wants to see the asterisk.
 */
export default [
  SpaceIsThere,
  closes('bold', '*', /\*\*([^*]+)\*$/),
  closes('italic', '*', /(?<![*\d])\*(?!\s)([^*]+)(?<!\s)$/),
  opens('bold', { before: /\*$/, after: /^([^*]+)\*\*/ }),
  opens('italic', { before: /(?<!\d)$/, after: /^(?!\s)([^*]+)(?<!\s)\*(?!\*)/ }),
  startsCode,
  closes('codeInline', '`', /(?<!`)`([^`]+)$/),
];
