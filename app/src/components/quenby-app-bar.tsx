import { Actions } from '../flux/actions';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { localized } from '../intl';
import { toggleDrawer } from '../services/browser-compact-layout';
import { AccountMenu } from './app-bar/account-menu';
import { ViewSwitch } from './app-bar/view-switch';
import { InjectedComponentSet } from './injected-component-set';
import { RetinaImg } from './retina-img';
import { useStores } from './use-stores';

/** Where a new message is one tap away on a telephone. */
const SHEETS_WITH_FLOATING_BUTTON = ['Threads', 'Drafts'];

/** Across the top of the browser client: all that acts on nothing selected. */
export function QuenbyAppBar() {
  const { isDrawer, isMail, hasFloatingButton } = useStores([WorkspaceStore], () => ({
    isDrawer: WorkspaceStore.isSidebarDrawer(),
    isMail: (WorkspaceStore.rootSheet()?.id ?? 'Threads') === 'Threads',
    hasFloatingButton:
      WorkspaceStore.isCompactLayout() &&
      SHEETS_WITH_FLOATING_BUTTON.includes(WorkspaceStore.topSheet()?.id ?? 'Threads'),
  }));
  return (
    <header className="quenby-app-bar" role="banner">
      <SidebarButton />
      <span className="app-bar-brand" aria-label="Quenby">
        Quenby
      </span>
      <ViewSwitch />
      <ComposeButton className="app-bar-compose" hasText />
      {hasFloatingButton && <ComposeButton className="qz-fab-compose" />}
      <div className="app-bar-center" />
      <InjectedComponentSet
        className="app-bar-actions"
        matching={{ role: 'AppBar:Action' }}
        containersRequired={false}
      />
      {isMail && !isDrawer && <AgendaButton />}
      <AccountMenu />
    </header>
  );
}
QuenbyAppBar.displayName = 'QuenbyAppBar';

function SidebarButton() {
  const { RootSidebar } = WorkspaceStore.Location;
  const { isDrawer, isHidden } = useStores([WorkspaceStore], () => ({
    isDrawer: WorkspaceStore.isSidebarDrawer(),
    isHidden: WorkspaceStore.isLocationHidden(RootSidebar),
  }));
  const toggleLabel = isHidden ? localized('Show Sidebar') : localized('Hide Sidebar');
  const label = isDrawer ? localized('Folders') : toggleLabel;
  const toggle = () =>
    isDrawer ? toggleDrawer() : Actions.toggleWorkspaceLocationHidden(RootSidebar!);
  return (
    <button
      className="app-bar-icon-btn app-bar-nav-toggle"
      title={label}
      aria-label={label}
      onClick={toggle}
    >
      <RetinaImg name="windows-menu-icon.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </button>
  );
}

interface ComposeButtonProps {
  readonly className: string;
  readonly hasText?: boolean;
}

function ComposeButton({ className, hasText }: ComposeButtonProps) {
  const label = localized('New Message');
  return (
    <button
      className={className}
      title={label}
      aria-label={label}
      // Many people press each button twice, and want one letter.
      onClick={({ detail }) => detail < 2 && Actions.composeNewBlankDraft()}
    >
      <RetinaImg name="toolbar-compose.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      {hasText && <span>{label}</span>}
    </button>
  );
}

/** Shows and hides the column beside the conversation. */
function AgendaButton() {
  const { MessageListSidebar } = WorkspaceStore.Location;
  const isHidden = useStores([WorkspaceStore], () =>
    WorkspaceStore.isLocationHidden(MessageListSidebar),
  );
  const label = isHidden ? localized('Show Calendar') : localized('Hide Calendar');
  return (
    <button
      className={`app-bar-icon-btn app-bar-agenda-toggle ${isHidden ? '' : 'active'}`}
      title={label}
      aria-label={label}
      aria-pressed={!isHidden}
      onClick={() => Actions.toggleWorkspaceLocationHidden(MessageListSidebar!)}
    >
      <RetinaImg name="toolbar-calendar.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </button>
  );
}
