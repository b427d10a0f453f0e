import { useLayoutEffect, useRef, useState, type ComponentType, type KeyboardEvent } from 'react';
import { Range } from 'slate';
import { ReactEditor } from 'slate-react';
import { localized } from '../../../intl';
import { isComposing } from '../../../platform/composing-keys';
import type { EditorMark, LiveEditor } from '../document-model';
import { stringData, type ToolbarComponentProps } from '../editor-plugin';
import {
  addMark,
  expandSelectionToRangeOfMark,
  insertMarkedText,
  removeMarks,
  safeActiveMarks,
} from '../mark-changes';
import { TextRun } from '../text-run';
import { closesWhenFocusLeaves } from './focus-leaves';
import { onPress } from './press';
import { tooltipOf } from './tooltips';

interface ValuePickerConfig {
  readonly type: string;
  /** Where the mark keeps the value that is edited. */
  readonly field: string;
  readonly iconClassOn: string;
  readonly iconClassOff: string;
  readonly placeholder: string;
}

/** A button that edits the value of a mark, such as the address of a link. */
export function BuildMarkButtonWithValuePicker(
  config: ValuePickerConfig,
): ComponentType<ToolbarComponentProps> {
  const { type, field, placeholder } = config;
  return function ToolbarMarkDataPicker({ editor, value, className }) {
    const [text, setText] = useState<string | null>(null);
    const input = useRef<HTMLInputElement>(null);
    const isOpen = text !== null;
    const active = safeActiveMarks(value).find(mark => mark.type === type);
    const close = () => setText(null);

    useLayoutEffect(() => {
      if (isOpen) input.current!.select();
    }, [isOpen]);

    const confirm = () => {
      const mark = { type, data: { [field]: text } };
      // With something to draw, the editor would take the keyboard only later, and the window would take
      // what is typed next for shortcuts.
      ReactEditor.focus(editor);
      if (text!.trim()) applyMark(editor, mark, Boolean(active));
      else removeMark(editor, type, Boolean(active));
      close();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (isComposing(event.nativeEvent) || !['Enter', 'Escape'].includes(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Enter') return confirm();
      ReactEditor.focus(editor);
      close();
    };
    const classes = ['link-picker', className].filter(Boolean).join(' ');
    return (
      <div className={classes} tabIndex={-1} onBlur={closesWhenFocusLeaves(close)}>
        <button
          type="button"
          tabIndex={-1}
          className={active ? 'btn btn-icon active' : 'btn btn-icon'}
          title={tooltipOf(type)}
          {...onPress(() => setText(stringData(active?.data, field)))}
        >
          <i className={active ? config.iconClassOn : config.iconClassOff} />
        </button>
        {isOpen && (
          <div className="dropdown">
            <input
              ref={input}
              type="text"
              // Addresses run from left to right in every language.
              dir="ltr"
              spellCheck={false}
              placeholder={placeholder}
              value={text}
              onChange={event => setText(event.target.value)}
              onKeyDown={onKeyDown}
            />
            <button type="button" className="btn btn-small" {...onPress(confirm)}>
              {active ? localized('Save') : localized('Add')}
            </button>
          </div>
        )}
      </div>
    );
  };
}

function applyMark(editor: LiveEditor, mark: EditorMark, isChange: boolean) {
  const { selection } = editor;
  if (!selection) return;
  editor.withoutNormalizing(() => {
    if (isChange) {
      removeMarkAfterExpanding(editor, mark.type);
      addMark(editor, mark);
    } else if (Range.isCollapsed(selection)) {
      insertMarkedText(editor, Object.values(mark.data!)[0] as string, mark);
      editor.insertText(' ');
    } else {
      removeMarks(editor, mark.type);
      addMark(editor, mark);
    }
  });
}

/** The whole link changes, also when only a part of it is selected. */
function removeMarkAfterExpanding(editor: LiveEditor, type: string) {
  const seen = editor.rangeRef(editor.selection!);
  expandSelectionToRangeOfMark(editor, type);
  removeMarks(editor, type);
  const selected = seen.unref();
  if (selected && Range.isExpanded(selected)) removeMarks(editor, type, selected);
}

function removeMark(editor: LiveEditor, type: string, isThere: boolean) {
  const { selection } = editor;
  if (!selection || !isThere) return;
  if (Range.isExpanded(selection)) return removeMarks(editor, type);
  const run = new TextRun(editor, selection.anchor);
  removeMarks(editor, type, run.rangeOf(0, run.text.length));
}
