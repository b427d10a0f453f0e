/*
 * Offers a searchable menu of templates, with entries below it for saving the draft as a template
 * and for managing templates. The list comes from TemplateStore and is narrowed by what is typed.
 * Choices are sent as actions which the store carries out, so nothing here touches the draft.
 */
import { Menu, useStores } from 'quenby-component-kit';
import { Actions, localized } from 'quenby-exports';
import { useMemo, useState } from 'react';
import { TemplateStore, type Template } from './template-store';

/** Finds a template for a draft, or makes one of it. */
export function TemplatePopover({ headerMessageId }: { readonly headerMessageId: string }) {
  const templates = useStores([TemplateStore], () => TemplateStore.items());
  const [search, setSearch] = useState('');
  // Compares the beginning of the name only, without regard to capitals: "we" finds "Welcome to
  // Templates", but "temp" does not.
  const found = useMemo(() => {
    const start = search.toLowerCase();
    return templates.filter(({ name }) => name.toLowerCase().startsWith(start));
  }, [templates, search]);

  // Passes the id, which is the file name, because names need not be unique: "Notes.txt" and
  // "Notes.html" both show as "Notes".
  const insert = ({ id: templateId }: Template) => {
    // Only then: closing gives the focus back, which the template's text is to have.
    Actions.closePopover(() => Actions.insertTemplateId({ templateId, headerMessageId }));
  };
  return (
    <Menu<Template>
      className="template-popover"
      headerComponents={
        <input
          type="text"
          tabIndex={1}
          placeholder={localized('Search')}
          aria-label={localized('Search')}
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
      }
      items={found}
      itemKey={({ id }) => id}
      itemContent={({ name }) => name}
      onSelect={insert}
      onEscape={() => Actions.closePopover()}
      footerComponents={
        <>
          <Menu.Item
            content={localized('Save Draft as Template...')}
            onMouseDown={() => Actions.createTemplate({ headerMessageId })}
          />
          <Menu.Item
            content={localized('Manage Templates...')}
            onMouseDown={() => Actions.showTemplates()}
          />
        </>
      }
    />
  );
}
TemplatePopover.displayName = 'TemplatePopover';
