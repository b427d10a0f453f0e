import { Actions, ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { DraftDeleteButton } from './draft-delete-button';
import { DraftList } from './draft-list';
import { DraftListHeaderBar } from './draft-list-header-bar';
import { DraftListSendStatus } from './draft-list-send-status';
import { DraftListToolbar } from './draft-list-toolbar';

const components = () => {
  const location = WorkspaceStore.Location.DraftList!;
  return [
    [DraftListHeaderBar, { location }],
    [DraftList, { location }],
    [DraftListToolbar, { location: location.Toolbar }],
    [DraftDeleteButton, { role: 'DraftActionsToolbarButton' }],
    [DraftListSendStatus, { role: 'DraftList:DraftStatus' }],
  ] as const;
};

export function activate(): void {
  WorkspaceStore.defineSheet('Drafts', { root: true }, { list: ['RootSidebar', 'DraftList'] });
  // The window opens on the mailbox that it showed last.
  const { perspective } = AppEnv.savedState as { perspective?: { type?: string } };
  if (perspective?.type === 'DraftsMailboxPerspective') {
    Actions.selectRootSheet(WorkspaceStore.Sheet.Drafts!);
  }
  for (const [component, place] of components()) ComponentRegistry.register(component, place);
}

export function deactivate(): void {
  for (const [component] of components()) ComponentRegistry.unregister(component);
}
