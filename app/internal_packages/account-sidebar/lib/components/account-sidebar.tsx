import { ListensToFluxStore, OutlineView, ScrollRegion } from 'quenby-component-kit';
import { AccountStore, DOMUtils, localized, type Account } from 'quenby-exports';
import type { SidebarSection } from '../sidebar-section';
import { SidebarStore } from '../sidebar-store';
import { AccountSwitcher } from './account-switcher';

interface SidebarProps {
  readonly accounts: readonly Account[];
  readonly sidebarAccountIds: readonly string[];
  readonly standardSection: SidebarSection;
  readonly userSections: readonly SidebarSection[];
}

/** The mailboxes at the side of the main window. */
function Sidebar({ accounts, sidebarAccountIds, standardSection, userSections }: SidebarProps) {
  const shown = accounts.filter(({ id }) => sidebarAccountIds.includes(id));
  const title = shown.length === 1 ? shown[0]!.label : localized('%@ mailboxes', shown.length);
  return (
    <div className="account-sidebar">
      <div className="account-sidebar-header">
        <span className="title" title={title}>
          {title}
        </span>
        <AccountSwitcher accounts={accounts} sidebarAccountIds={sidebarAccountIds} />
      </div>
      <ScrollRegion className="account-sidebar-sections">
        <nav aria-label={localized('Mailboxes')}>
          {[standardSection, ...userSections].map((section, index) => (
            <OutlineView key={`${index} ${section.title}`} {...section} />
          ))}
        </nav>
      </ScrollRegion>
    </div>
  );
}
Sidebar.displayName = 'AccountSidebar';

export const AccountSidebar = Object.assign(
  ListensToFluxStore(Sidebar, {
    stores: [SidebarStore, AccountStore],
    getStateFromStores: (): SidebarProps => ({
      accounts: SidebarStore.accounts(),
      sidebarAccountIds: SidebarStore.sidebarAccountIds(),
      standardSection: SidebarStore.standardSection(),
      userSections: SidebarStore.userSections(),
    }),
  }),
  {
    containerStyles: {
      minWidth: DOMUtils.getWorkspaceCssNumberProperty('account-sidebar-min-width', 165),
      maxWidth: DOMUtils.getWorkspaceCssNumberProperty('account-sidebar-max-width', 250),
    },
  },
);
