import { InjectedComponentSet, useStores } from 'quenby-component-kit';
import { FocusedContactsStore, Platform } from 'quenby-exports';
import { useState } from 'react';
import { SidebarAgendaView } from './sidebar-agenda-view';
import { SidebarParticipantPicker } from './sidebar-participant-picker';
import { SidebarViewToggle, type SidebarView } from './sidebar-view-toggle';

/** Stands beside the conversation: its people with what packages know of them, or the agenda. */
export function SidebarViewSwitcher() {
  const isBrowser = Platform.isBrowser();
  const [selectedView, selectView] = useState<SidebarView>(isBrowser ? 'calendar' : 'participants');
  return (
    <div className="sidebar-view-switcher">
      {!isBrowser && <SidebarViewToggle selectedView={selectedView} onSelectView={selectView} />}
      {selectedView === 'calendar' ? (
        <SidebarAgendaView />
      ) : (
        <div className="sidebar-participants-view">
          <SidebarParticipantPicker />
          <ContactCard />
        </div>
      )}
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
