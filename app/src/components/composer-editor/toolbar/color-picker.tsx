import { memo, useState, type ComponentType } from 'react';
import type { ToolbarComponentProps } from '../editor-plugin';
import { applyValueForMark, getActiveValueForMark } from '../mark-changes';
import { closesWhenFocusLeaves } from './focus-leaves';
import { tooltipOf } from './tooltips';

/** Rows from dark to light; the columns are greys, red, orange, yellow, green, blue and violet. */
const SWATCHES = [
  ['#000000', '#a61b1b', '#a3500f', '#8a6a00', '#1d6b36', '#1c4fa0', '#5a2ca0'],
  ['#555555', '#d93025', '#e8710a', '#c99a00', '#2e8b4a', '#1a73e8', '#8436d6'],
  ['#999999', '#f28b82', '#fbab60', '#f5d04c', '#81c995', '#8ab4f8', '#c58af9'],
  ['#dddddd', '#fad2cf', '#fedfc8', '#fdf0b5', '#ceead6', '#d2e3fc', '#e9d2fd'],
];

interface ColorPickerConfig {
  readonly type: string;
  /** The colour that text has without a mark. */
  readonly default: string;
}

export function BuildColorPicker(config: ColorPickerConfig): ComponentType<ToolbarComponentProps> {
  const { type } = config;
  const colourOf = ({ value }: ToolbarComponentProps) => getActiveValueForMark(value, type);

  function ToolbarColorPicker(props: ToolbarComponentProps) {
    const [isOpen, setOpen] = useState(false);
    const present = (colourOf(props) as string) || config.default;
    const choose = (colour: string) => {
      setOpen(false);
      applyValueForMark(props.editor, type, colour === config.default ? null : colour);
    };
    const classes = ['color-picker', props.className].filter(Boolean).join(' ');
    return (
      <div className={classes} tabIndex={-1} onBlur={closesWhenFocusLeaves(() => setOpen(false))}>
        <button
          type="button"
          tabIndex={-1}
          className="btn btn-icon"
          title={tooltipOf(type)}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <span className="swatch" style={{ backgroundColor: present }} />
        </button>
        {isOpen && (
          <div className="dropdown">
            {SWATCHES.flat().map(colour => (
              <button
                key={colour}
                type="button"
                className={colour === present ? 'swatch chosen' : 'swatch'}
                style={{ backgroundColor: colour }}
                title={colour}
                onClick={() => choose(colour)}
              />
            ))}
          </div>
        )}
      </div>
    );
  }
  // The toolbar is drawn again with every key.
  return memo(ToolbarColorPicker, (a, b) => a.editor === b.editor && colourOf(a) === colourOf(b));
}
