import { Component, type ReactNode } from 'react';
import { EDITOR_TO_PENDING_DIFFS } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';
import { syncSelection } from './sync-selection';

interface CaretKeeperProps {
  readonly editor: LiveEditor;
  readonly children: ReactNode;
}

/**
 * Each time that the editor draws, it puts the caret where it knows it. On a busy computer somebody may have moved it
 * since, by a click or a key of which the browser has yet to tell: the next words would stand in the former place.
 */
export class CaretKeeper extends Component<CaretKeeperProps> {
  private drawn: Pick<LiveEditor, 'children' | 'selection'> | null = null;

  override componentDidMount(): void {
    this.noteDrawn();
  }

  /** The last moment before the page changes, when its caret still is where the person has put it. */
  override getSnapshotBeforeUpdate(): null {
    const { editor } = this.props;
    const isSame =
      this.drawn?.children === editor.children && this.drawn.selection === editor.selection;
    const isAhead = EDITOR_TO_PENDING_DIFFS.get(editor)?.length;
    if (isSame && !isAhead && ReactEditor.isFocused(editor)) syncSelection(editor);
    return null;
  }

  override componentDidUpdate(): void {
    this.noteDrawn();
  }

  override render(): ReactNode {
    return this.props.children;
  }

  private noteDrawn() {
    const { children, selection } = this.props.editor;
    this.drawn = { children, selection };
  }
}
