import { memo, type ChangeEvent, type ComponentType } from 'react';
import { ReactEditor } from 'slate-react';
import { localized } from '../../../intl';
import { isTyping } from '../auto-replace';
import type { ToolbarComponentProps } from '../editor-plugin';
import { applyValueForMark, getActiveValueForMark } from '../mark-changes';
import { tooltipOf } from './tooltips';

interface FontPickerConfig<Value extends string | number> {
  readonly type: string;
  /** What text has without a mark. */
  readonly default: Value;
  readonly options: readonly { readonly name: string; readonly value: Value }[];
  /** The option that comes closest to a value from somebody else's HTML. */
  readonly convert: (value: unknown) => Value;
  readonly iconClass?: string;
}

export function BuildFontPicker<Value extends string | number>(
  config: FontPickerConfig<Value>,
): ComponentType<ToolbarComponentProps> {
  const { type, options, iconClass } = config;
  const activeValue = ({ value }: ToolbarComponentProps) => getActiveValueForMark(value, type);

  function FontPicker(props: ToolbarComponentProps) {
    const choose = ({ target }: ChangeEvent<HTMLSelectElement>) => {
      const chosen = options.find(({ value }) => String(value) === target.value)!.value;
      applyValueForMark(props.editor, type, chosen === config.default ? null : chosen);
    };
    return (
      <span className={['with-select', props.className].filter(Boolean).join(' ')}>
        {iconClass && <i className={iconClass} />}
        <select
          tabIndex={-1}
          title={tooltipOf(type)}
          value={config.convert(activeValue(props) || config.default)}
          onChange={choose}
          // Nothing tells that the list was closed without a choice. It would choose by the letters of the text.
          onKeyDown={event => {
            if (event.key !== 'Enter' && isTyping(event)) ReactEditor.focus(props.editor);
          }}
        >
          {options.map(({ name, value }) => (
            <option key={name} value={value}>
              {localized(name)}
            </option>
          ))}
        </select>
      </span>
    );
  }
  // The toolbar is drawn again with every key.
  return memo(FontPicker, (a, b) => a.editor === b.editor && activeValue(a) === activeValue(b));
}
