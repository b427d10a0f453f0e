import { Range } from 'slate';
import { ReactEditor } from 'slate-react';
import { autoReplace } from './auto-replace';
import { VARIABLE_TYPE, type EditorElement, type LiveEditor } from './document-model';
import {
  stringData,
  writtenAsDrawn,
  type ComposerEditorPlugin,
  type HtmlRule,
} from './editor-plugin';
import { inlinesInSelection } from './editor-value';
import { insertInline } from './insert-inline';
import { BuildToggleButton } from './toolbar-component-factories';

const nameOf = (field: EditorElement) => stringData(field.data, 'name');

const renderNode: ComposerEditorPlugin['renderNode'] = (props, _editor, next) => {
  const { node, attributes, children, isSelected, targetIsHTML } = props;
  if (node.type !== VARIABLE_TYPE) return next();
  const name = nameOf(node);
  return (
    <span
      {...attributes}
      data-tvar={name}
      className={isSelected ? 'template-variable selected' : 'template-variable'}
      contentEditable={false}
      title={name}
    >
      {name}
      {!targetIsHTML && children}
    </span>
  );
};

const readField: HtmlRule['deserialize'] = element => {
  const name = element.dataset.tvar;
  return name ? { type: VARIABLE_TYPE, data: { name }, children: [] } : undefined;
};

const isField = (node: unknown) => (node as EditorElement).type === VARIABLE_TYPE;

const insertField = (editor: LiveEditor, name: string) =>
  insertInline(editor, VARIABLE_TYPE, { name });

function toggleField(editor: LiveEditor, isActive: boolean) {
  const { selection } = editor;
  if (!selection) return;
  if (!isActive) {
    const name = Range.isCollapsed(selection) ? 'variable' : editor.string(selection);
    if (Range.isExpanded(selection)) editor.deleteFragment();
    return insertField(editor, name);
  }
  const [[field, at]] = editor.nodes<EditorElement>({ match: isField });
  editor.select(editor.start(at));
  editor.insertText(nameOf(field));
}

/** Goes to the next field, or with Shift to the one before. Returns whether there was one. */
function selectOtherField(editor: LiveEditor, isBackward: boolean): boolean {
  const { selection } = editor;
  if (!selection) return false;
  const from = isBackward ? Range.start(selection) : Range.end(selection);
  const edge = isBackward ? editor.start([]) : editor.end([]);
  const isBeyond = (path: number[]) => {
    const range = editor.range(path);
    return !Range.intersection(range, selection);
  };
  const fields = editor.nodes({
    at: { anchor: from, focus: edge },
    match: isField,
    reverse: isBackward,
  });
  for (const [, path] of fields) {
    if (!isBeyond(path)) continue;
    editor.select(editor.start(path));
    ReactEditor.focus(editor);
    return true;
  }
  return false;
}

const TemplatePlugin: ComposerEditorPlugin = {
  toolbarSectionClass: 'templates hide-in-composer',
  toolbarComponents: [
    BuildToggleButton({
      type: VARIABLE_TYPE,
      button: {
        iconClass: 'fa fa-tag',
        isActive: value => inlinesInSelection(value, VARIABLE_TYPE).length > 0,
        onToggle: toggleField,
      },
    }),
  ],
  renderNode,
  rules: [{ deserialize: readField, ...writtenAsDrawn({ renderNode }) }],

  onKeyDown(event, editor, next) {
    if (event.key === 'Tab' && selectOtherField(editor, event.shiftKey)) {
      return event.preventDefault();
    }
    next();
  },
};

const FieldInBraces = autoReplace({
  trigger: ['}'],
  before: /\{\{([^}]+)\}$/,
  change(editor, { run, before }) {
    run.delete(run.offset - before![0].length, run.offset);
    insertField(editor, before![1]!);
  },
});

export default [TemplatePlugin, FieldInBraces];
