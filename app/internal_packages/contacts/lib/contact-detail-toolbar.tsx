import { BindGlobalCommands, RetinaImg, useStores } from 'quenby-component-kit';
import { FocusedContentStore, localized } from 'quenby-exports';
import type { ReactNode } from 'react';
import {
  contactsToActOn,
  deleteContacts,
  editContact,
  isEditable,
  removeFromGroup,
} from './contact-actions';
import { Store } from './contacts-window-store';
import { exportContactsToFile } from './vcf-import-export';

const STORES = [Store, FocusedContentStore, Store.listSource()];

const remove = () => removeFromGroup(contactsToActOn());
const destroy = () => deleteContacts(contactsToActOn());
const save = () => void exportContactsToFile(contactsToActOn());
const edit = () => {
  const contacts = contactsToActOn();
  if (isEditable(contacts)) editContact(contacts[0]!);
};

/** What can be done with the open contact, or with the selected ones. */
export function ContactDetailToolbar() {
  const { isEditing, isGroup, isAny, canEdit } = useStores(STORES, () => {
    const contacts = contactsToActOn();
    return {
      isEditing: Store.editing() !== false,
      isGroup: Store.perspective().type === 'group',
      isAny: contacts.length > 0,
      canEdit: isEditable(contacts),
    };
  });
  if (isEditing) return null;
  const commands = {
    ...(isGroup && isAny && { 'core:remove-from-view': remove }),
    ...(isAny && { 'core:delete-item': destroy, 'contacts:export-vcf-selected': save }),
    ...(canEdit && { 'core:edit-item': edit }),
  };
  return (
    <BindGlobalCommands key={Object.keys(commands).join()} commands={commands}>
      <div className="contact-toolbar">
        {isGroup && (
          <ToolbarButton title={localized('Remove from Group')} isEnabled={isAny} onClick={remove}>
            {localized('Remove from Group')}
          </ToolbarButton>
        )}
        <ToolbarButton title={localized('Delete')} isEnabled={isAny} onClick={destroy}>
          <RetinaImg name="toolbar-trash.png" mode={RetinaImg.Mode.ContentIsMask} />
        </ToolbarButton>
        <ToolbarButton title={localized('Export vCard')} isEnabled={isAny} onClick={save}>
          <RetinaImg name="toolbar-export-contact.png" mode={RetinaImg.Mode.ContentIsMask} />
        </ToolbarButton>
        <ToolbarButton title={localized('Edit')} isEnabled={canEdit} onClick={edit}>
          {localized('Edit')}
        </ToolbarButton>
      </div>
    </BindGlobalCommands>
  );
}
ContactDetailToolbar.displayName = 'ContactDetailToolbar';

interface ToolbarButtonProps {
  readonly title: string;
  readonly isEnabled: boolean;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

function ToolbarButton({ title, isEnabled, onClick, children }: ToolbarButtonProps) {
  return (
    <button
      type="button"
      className="btn btn-toolbar"
      tabIndex={-1}
      disabled={!isEnabled}
      title={title}
      aria-label={title}
      onClick={onClick}
    >
      {children}
    </button>
  );
}
