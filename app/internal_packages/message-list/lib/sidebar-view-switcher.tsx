import { InjectedComponentSet, useStores } from 'quenby-component-kit';
import { FocusedContactsStore } from 'quenby-exports';
import { SidebarParticipantPicker } from './sidebar-participant-picker';

/** Stands beside the conversation: the people in it, and what packages know of one of them. */
export function SidebarViewSwitcher() {
  return (
    <div className="sidebar-view-switcher">
      <div className="sidebar-participants-view">
        <SidebarParticipantPicker />
        <ContactCard />
      </div>
    </div>
  );
}
SidebarViewSwitcher.displayName = 'SidebarViewSwitcher';
SidebarViewSwitcher.containerStyles = { minWidth: 150, maxWidth: 300 };

function ContactCard() {
  const contact = useStores([FocusedContactsStore], () => FocusedContactsStore.focusedContact());
  return (
    <div className={contact ? 'sidebar-section visible' : 'sidebar-section'}>
      {contact && (
        <InjectedComponentSet
          // For the next person each section begins anew.
          key={contact.email}
          className="sidebar-contact-card"
          matching={{ role: 'MessageListSidebar:ContactCard' }}
          exposedProps={{ contact }}
          direction="column"
        />
      )}
    </div>
  );
}
