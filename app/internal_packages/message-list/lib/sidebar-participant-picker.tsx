import { useStores } from 'quenby-component-kit';
import { Actions, FocusedContactsStore, localized, type Contact } from 'quenby-exports';

/** Chooses whom of the conversation the sidebar is about. */
export function SidebarParticipantPicker() {
  const { contacts, focused } = useStores([FocusedContactsStore], () => ({
    contacts: FocusedContactsStore.sortedContacts(),
    focused: FocusedContactsStore.focusedContact(),
  }));
  if (contacts.length === 0 || !focused) return null;
  const choose = (key: string) => {
    const chosen = contacts.find(contact => keyOf(contact) === key);
    if (chosen) Actions.focusContact(chosen);
  };
  return (
    <div className="sidebar-participant-picker">
      <select
        tabIndex={-1}
        aria-label={localized('Participants')}
        value={keyOf(focused)}
        onChange={event => choose(event.target.value)}
      >
        {contacts.map(contact => (
          <option key={keyOf(contact)} value={keyOf(contact)} dir="auto">
            {contact.displayName({ includeAccountLabel: true, forceAccountLabel: true })}
          </option>
        ))}
      </select>
    </div>
  );
}
SidebarParticipantPicker.displayName = 'SidebarParticipantPicker';

/** Two people can share an address. */
const keyOf = ({ email, name }: Contact) => JSON.stringify([email, name ?? '']);
