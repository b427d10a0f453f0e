/*
 * Draws one row of a rule list: a select for the template, then a field, a comparator and a value
 * as far as the template calls for them. The row keeps no state. Each control builds a changed
 * copy of `instance` and passes it to `onChange`, and the change shows once the parent hands it
 * back as a prop. `ValueControl` shares that path and chooses its control by the template's type.
 */
import { localized } from '../intl';
import { Template, type TemplateInstance } from '../mail-rules/template';
import { SourceSelect } from './source-select';

interface ScenarioEditorRowProps {
  readonly instance: Readonly<TemplateInstance>;
  readonly templates: readonly Template[];
  /** The last one stays. */
  readonly removable: boolean;
  readonly onRemove: () => void;
  readonly onInsert: () => void;
  readonly onChange: (instance: TemplateInstance) => void;
}

const { Enum, String, InputString } = Template.Type;

export function ScenarioEditorRow(props: ScenarioEditorRowProps) {
  const { instance, templates, removable, onRemove, onInsert, onChange } = props;
  // An instance may name a key that is not in the list. The row then shows a message in place of
  // its controls, its buttons included.
  const template = templates.find(({ key }) => key === instance.templateKey);
  if (!template) {
    return <div>{` Could not find template for instance key: ${instance.templateKey}`}</div>;
  }
  // The key comes from an option drawn from this same list, so the search finds a template. The
  // instance is copied first because the prop is read-only and may be frozen.
  const chooseTemplate = (key: string) => {
    const chosen = templates.find(one => one.key === key)!;
    onChange(chosen.coerceInstance({ ...instance }));
  };
  const comparators = Object.entries(template.comparators);
  return (
    <div className="scenario-row">
      <select
        aria-label={localized('What it is about')}
        value={template.key}
        onChange={event => chooseTemplate(event.target.value)}
      >
        {templates.map(({ key, name }) => (
          <option key={key} value={key}>
            {name}
          </option>
        ))}
      </select>
      {template.fieldLabel && (
        <label>
          {template.fieldLabel}
          <input
            type="text"
            className="field-name"
            placeholder="X-Header-Name"
            value={instance.field ?? ''}
            onChange={event => onChange({ ...instance, field: event.target.value })}
          />
        </label>
      )}
      {comparators.length > 0 && (
        <select
          aria-label={localized('Comparison')}
          value={instance.comparatorKey}
          onChange={event => onChange({ ...instance, comparatorKey: event.target.value })}
        >
          {comparators.map(([key, { name }]) => (
            <option key={key} value={key}>
              {name}
            </option>
          ))}
        </select>
      )}
      {template.valueLabel && <span>{template.valueLabel}</span>}
      <ValueControl {...{ instance, template, onChange }} />
      <div className="scenario-buttons">
        {removable && (
          <button className="btn btn-small" aria-label={localized('Remove')} onClick={onRemove}>
            −
          </button>
        )}
        <button className="btn btn-small" aria-label={localized('Add')} onClick={onInsert}>
          +
        </button>
      </div>
    </div>
  );
}

interface ValueControlProps extends Pick<ScenarioEditorRowProps, 'instance' | 'onChange'> {
  readonly template: Template;
}

function ValueControl({ instance, template, onChange }: ValueControlProps) {
  const { comparatorKey, value } = instance;
  // This comparator needs no value. The instance keeps the one it has, so it shows again under
  // another comparator.
  if (comparatorKey === 'exists') return null;
  // Null stands for no choice in the select; an emptied text field gives an empty string instead.
  const change = (changed: string | null) => onChange({ ...instance, value: changed });
  if (template.type === Enum) {
    // An `Enum` template has to come with `values`, which may be an observable list.
    const options = template.values!;
    return (
      <SourceSelect
        aria-label={template.name}
        value={value ?? undefined}
        options={options}
        onChange={change}
      />
    );
  }
  // Other types, such as `None`, take no value.
  if (template.type !== String && template.type !== InputString) return null;
  return (
    <input
      type="text"
      className="scenario-value"
      aria-label={template.name}
      dir="auto"
      value={value ?? ''}
      onChange={event => change(event.target.value)}
    />
  );
}
