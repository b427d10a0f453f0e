/*
 * Edits the colour and the text style of a group, with a preview of the name beside the picker.
 * Nothing is kept here: each choice goes out at once as `updateAccountGroup` with the id and the
 * one changed field, and the controls follow when the changed group comes in as a prop.
 */
import { _nameStyleForGroup } from 'quenby-component-kit';
import { Actions, localized, type AccountGroup } from 'quenby-exports';
import { useRef } from 'react';

interface GroupLookProps {
  readonly group: AccountGroup;
}

/** How the group's name looks here and in the sidebar. */
export function GroupLook({ group }: GroupLookProps) {
  // A group without a style counts as normal, so that its button is shown as pressed. One without
  // a colour has no Reset button, and its picker shows black, because a colour input cannot be
  // empty.
  const { id, name, color, displayStyle = 'normal' } = group;
  // Gives `reset` a place for the focus that stays when the button is gone.
  const picker = useRef<HTMLInputElement>(null);
  const reset = () => {
    Actions.updateAccountGroup({ id, color: '' });
    // The button goes away, and the keyboard would go with it.
    picker.current!.focus();
  };
  return (
    <div className="group-look">
      <label htmlFor="group-color">{localized('Color')}</label>
      <div className="setting-controls">
        <input
          ref={picker}
          id="group-color"
          type="color"
          value={color || '#000000'}
          onChange={event => Actions.updateAccountGroup({ id, color: event.target.value })}
        />
        <span className="preview" dir="auto" style={_nameStyleForGroup(group)}>
          {name}
        </span>
        {color && (
          <button className="btn btn-small" onClick={reset}>
            {localized('Reset')}
          </button>
        )}
      </div>
      <span>{localized('Style')}</span>
      <div className="button-group" role="group" aria-label={localized('Style')}>
        {styles().map(([style, title]) => (
          <button
            key={style}
            className={style === displayStyle ? 'btn btn-small active' : 'btn btn-small'}
            aria-pressed={style === displayStyle}
            aria-label={title}
            title={title}
            style={_nameStyleForGroup({ color: '', displayStyle: style })}
            onClick={() => Actions.updateAccountGroup({ id, displayStyle: style })}
          >
            Aa
          </button>
        ))}
      </div>
    </div>
  );
}

/**
 * A function, so the titles are translated at each rendering. `as const` keeps the style names as
 * literal types rather than plain strings.
 */
const styles = () =>
  [
    ['normal', localized('Normal')],
    ['bold', localized('Bold')],
    ['italic', localized('Italic')],
    ['bold-italic', localized('Bold and Italic')],
  ] as const;
