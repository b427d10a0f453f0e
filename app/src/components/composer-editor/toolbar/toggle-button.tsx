import type { ComponentType } from 'react';
import type { LiveEditor } from '../document-model';
import type { ToolbarComponentProps } from '../editor-plugin';
import type { EditorValue } from '../editor-value';
import { syncSelection } from '../sync-selection';
import { onPress } from './press';
import { tooltipOf } from './tooltips';

export interface ToggleButton {
  readonly iconClass: string;
  readonly isActive: (value: EditorValue) => boolean;
  readonly onToggle: (editor: LiveEditor, isActive: boolean) => void;
}

/** @param config.type the kind of node or mark that the button switches on and off */
export function BuildToggleButton(config: {
  readonly type: string;
  readonly button: ToggleButton;
}): ComponentType<ToolbarComponentProps> {
  const { type, button } = config;
  return function ToggleButton({ editor, value, className }) {
    const isActive = button.isActive(value);
    const classes = ['btn btn-icon', className, isActive && 'active'];
    return (
      <button
        type="button"
        tabIndex={-1}
        className={classes.filter(Boolean).join(' ')}
        title={tooltipOf(type)}
        aria-pressed={isActive}
        {...onPress(() => {
          syncSelection(editor);
          button.onToggle(editor, isActive);
        })}
      >
        <i className={button.iconClass} title={type} />
      </button>
    );
  };
}
