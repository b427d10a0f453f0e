/*
 * Draws the list of templates beside an editor for the selected one. The templates come from
 * TemplateStore, while the selection is held here as a name with an index and is matched against
 * the list again at each render. Creating calls the store directly; renaming and deleting are sent
 * as actions that the store listens to.
 */
import { EditableList, useStores } from 'quenby-component-kit';
import { Actions, Platform, localized } from 'quenby-exports';
import { useRef } from 'react';
import { useSelectedPlace } from './selected-template';
import { TemplateEditor } from './template-editor';
import { TemplateStore, type Template } from './template-store';

/** The person's templates, and the text of the one that is selected. */
export function PreferencesTemplates() {
  const templates = useStores([TemplateStore], () => TemplateStore.items());
  const [place, select] = useSelectedPlace(templates);
  const selected = place ? templates[place.index] : undefined;
  // A ref rather than state, because onSelectItem has to see the new value before another render.
  const isDeleting = useRef(false);

  const remove = ({ name }: Template, index: number) => {
    Actions.deleteTemplate(name);
    // While the file exists, its name is still found and stays selected, so cancelling changes
    // nothing. Once it is gone, isLeaving moves the selection one up: after deleting index 2,
    // index 1 is selected.
    select({ name, index, isLeaving: true });
    // The list selects another one at once, but the person may still keep this one.
    isDeleting.current = true;
    // A microtask runs after the current synchronous code, so only selections made during the
    // deletion itself are ignored.
    queueMicrotask(() => (isDeleting.current = false));
  };
  return (
    <div className="preferences-templates">
      <div className="template-list">
        <EditableList<Template>
          showEditIcon
          items={templates}
          itemContent={({ name }) => name}
          selected={selected}
          onSelectItem={({ name }, index) => !isDeleting.current && select({ name, index })}
          onCreateItem={() =>
            void TemplateStore.saveNewTemplate(
              localized('Untitled'),
              localized('Insert content here!'),
              ({ name }) => select({ name, index: 0 }),
            )
          }
          onDeleteItem={remove}
          onItemEdited={(newName, { name }) => Actions.renameTemplate(name, newName)}
        />
        <button
          type="button"
          className="link"
          onClick={() => Platform.shellBridge.showItemInFolder(TemplateStore.directory())}
        >
          {localized('Show Templates Folder...')}
        </button>
      </div>
      <TemplateEditor key={selected?.key} template={selected} />
    </div>
  );
}
PreferencesTemplates.displayName = 'PreferencesTemplates';
