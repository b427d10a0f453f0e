/*
 * Plugs the activity features into the application: a sidebar extension, a root sheet that holds
 * the dashboard, and the list button, whose place depends on the platform. In activate the sheet
 * has to be defined before its location and its entry in WorkspaceStore.Sheet are used, and the
 * event store is started last.
 */
import {
  Actions,
  ComponentRegistry,
  ExtensionRegistry,
  FocusedPerspectiveStore,
  Platform,
  WorkspaceStore,
  localized,
} from 'quenby-exports';
import { HasTutorialTip, ListensToFluxStore } from 'quenby-component-kit';
import { ActivityAccountSidebarExtension } from './activity-account-sidebar-extension';
import { ActivityEventStore } from './activity-event-store';
import { ActivityMailboxPerspective } from './activity-mailbox-perspective';
import { Root } from './dashboard/root';
import { ActivityListButton } from './list/activity-list-button';

const Dashboard = ListensToFluxStore(Root, {
  stores: [FocusedPerspectiveStore],
  // Root gets just the account ids of the current perspective, worked out again when
  // FocusedPerspectiveStore reports a change.
  getStateFromStores: () => ({ accountIds: FocusedPerspectiveStore.current().accountIds }),
});

export function activate(): void {
  ExtensionRegistry.AccountSidebar.register(ActivityAccountSidebarExtension);

  const name = Platform.isBrowser() ? localized('Activity') : undefined;
  const columns = { list: ['RootSidebar', 'ActivityContent'] };
  WorkspaceStore.defineSheet('Activity', { root: true, name }, columns);
  // ActivityContent is the column named in the call above, so this has to come after defineSheet.
  const { ActivityContent, RootSidebar } = WorkspaceStore.Location;
  ComponentRegistry.register(Dashboard, { location: ActivityContent! });
  // The saved perspective is recognised by its class name, which must therefore equal the type
  // that was saved. With another type, or no saved perspective, the root sheet stays as it is.
  if (AppEnv.savedState.perspective?.type === ActivityMailboxPerspective.name) {
    Actions.selectRootSheet(WorkspaceStore.Sheet.Activity!);
  }

  if (Platform.isBrowser()) {
    ComponentRegistry.register(ActivityListButton, { role: 'AppBar:Action' });
  } else {
    const button = HasTutorialTip(ActivityListButton, {
      title: localized('Open and link tracking'),
      instructions: localized(
        "If you've enabled link tracking or read receipts, those events will appear here!",
      ),
    });
    ComponentRegistry.register(button, { location: RootSidebar!.Toolbar });
  }
  ActivityEventStore.activate();
}

export function deactivate(): void {
  ExtensionRegistry.AccountSidebar.unregister(ActivityAccountSidebarExtension);
  ComponentRegistry.unregister(Dashboard);
  ComponentRegistry.unregister(ActivityListButton);
}

export function serialize(): void {}
