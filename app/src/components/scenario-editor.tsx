import { Comparator } from '../mail-rules/comparator';
import { Template, type TemplateInstance } from '../mail-rules/template';
import { ScenarioEditorRow } from './scenario-editor-row';

interface ScenarioEditorProps {
  readonly instances?: readonly Readonly<TemplateInstance>[];
  /** What each row can be made of; new rows are of the first. */
  readonly templates: readonly Template[];
  /** Called with a whole new list, which the caller keeps. */
  readonly onChange: (instances: TemplateInstance[]) => void;
  readonly className?: string;
}

/** Conditions or actions, one below the other. */
function Editor({ instances = [], templates, onChange, className }: ScenarioEditorProps) {
  return (
    <div className={`scenario-editor ${className ?? ''}`}>
      {instances.map((instance, index) => (
        <ScenarioEditorRow
          key={index}
          instance={instance}
          templates={templates}
          removable={instances.length > 1}
          onRemove={() => onChange(instances.toSpliced(index, 1))}
          onInsert={() => onChange([...instances, templates[0]!.createDefaultInstance()])}
          onChange={changed => onChange(instances.with(index, changed))}
        />
      ))}
    </div>
  );
}

/** Whoever uses it finds on it what it works with. */
export const ScenarioEditor = Object.assign(Editor, {
  displayName: 'ScenarioEditor',
  Template,
  Comparator,
});
