/*
 * Draws the toolbar button that opens a popover of emoji, and puts the chosen one into the editor.
 * The popover gets `insert` as its callback, which closes it first and inserts after a delay.
 */
import { ReactEditor } from 'slate-react';
import { Actions } from '../../../flux/actions';
import type { ToolbarComponentProps } from '../editor-plugin';
import { tooltipOf } from '../toolbar/tooltips';
import { insertEmoji } from './emoji-typing';
import { EmojiToolbarPopover } from './emoji-toolbar-popover';

/** The popover gives the keyboard back when it closes. */
const INSERT_AFTER_CLOSING_MS = 100;

export function ToolbarEmojiButton({ editor, className }: ToolbarComponentProps) {
  const insert = (name: string) => {
    Actions.closePopover();
    // The editor is focused only once the popover has had time to close, and the emoji then goes
    // wherever the selection is when the timer fires.
    setTimeout(() => {
      ReactEditor.focus(editor);
      insertEmoji(editor, name);
    }, INSERT_AFTER_CLOSING_MS);
  };
  return (
    <button
      type="button"
      tabIndex={-1}
      className={['btn btn-icon', className].filter(Boolean).join(' ')}
      title={tooltipOf('emoji')}
      // The editor keeps the keyboard, and so has it again after the popover.
      onMouseDown={event => event.preventDefault()}
      onClick={({ target }) =>
        Actions.openPopover(<EmojiToolbarPopover onInsertEmoji={insert} />, {
          originRect: (target as Element).getBoundingClientRect(),
          direction: 'up',
        })
      }
    >
      <i className="fa fa-smile-o" />
    </button>
  );
}
