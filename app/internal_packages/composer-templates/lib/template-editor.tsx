/*
 * Shows a field for a template's name and a composer editor for its text. Reading, changing and
 * saving the text is left to useTemplateText, whose state decides whether the editor is writable,
 * read-only or replaced by a notice. A typed name stays local until the field loses focus, and
 * then goes out as an action. With no template the layout remains, but the name is disabled and
 * the text inert.
 */
import { ComposerEditor } from 'quenby-component-kit';
import { Actions, localized, localizedReactFragment, openHelp } from 'quenby-exports';
import { useRef, useState, type ComponentRef } from 'react';
import type { Template } from './template-store';
import { useTemplateText } from './use-template-text';

/**
 * Defined once outside the component, so the editor gets the same object at each render.
 */
const PROPS_FOR_PLUGINS = { inTemplateEditor: true };

/** Edits one template for as long as it is there: another one needs another key. */
export function TemplateEditor({ template }: { readonly template: Template | undefined }) {
  // The state also serves as the editor's key below, so a change of state mounts a fresh editor.
  const text = useTemplateText(template);
  // null means that nothing was typed and the template's own name shows. A cleared field holds an
  // empty string instead, so the old name does not jump back while somebody is typing.
  const [newName, setNewName] = useState<string | null>(null);
  const editor = useRef<ComponentRef<typeof ComposerEditor>>(null);
  const isEditable = text.state === 'editable';
  return (
    <div className={template ? 'template-editor' : 'template-editor empty'}>
      <input
        type="text"
        className="template-name"
        aria-label={localized('Template Name')}
        placeholder={localized('Name')}
        dir="auto"
        disabled={!template}
        value={newName ?? template?.name ?? ''}
        onChange={event => setNewName(event.target.value)}
        onBlur={() => {
          if (!template || newName === null || newName === template.name) return;
          Actions.renameTemplate(template.name, newName);
          // It may be refused.
          setNewName(null);
        }}
      />
      <div
        className="template-text"
        inert={!template}
        onClick={({ target, currentTarget }) => {
          // Only a click on the area around the editor moves the caret to the end. One inside the
          // editor bubbles up with another target and keeps the place that was clicked.
          if (target === currentTarget && isEditable) editor.current?.focusEndAbsolute();
        }}
      >
        {text.state === 'unreadable' ? (
          <p className="unreadable">{localized('This template could not be read.')}</p>
        ) : (
          <ComposerEditor
            key={text.state}
            ref={editor}
            value={text.value}
            readOnly={!isEditable}
            propsForPlugins={PROPS_FOR_PLUGINS}
            onChange={text.change}
            onBlur={text.save}
          />
        )}
      </div>
      <p className="template-note">
        {localizedReactFragment(
          'Changes are saved automatically. View the %@ for tips and tricks.',
          <button type="button" className="link" onClick={() => openHelp('templates')}>
            {localized('Templates Guide')}
          </button>,
        )}
      </p>
    </div>
  );
}
TemplateEditor.displayName = 'TemplateEditor';
