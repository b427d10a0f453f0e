import {
  Actions,
  ComponentRegistry,
  Platform,
  WorkspaceStore,
  deleteLeftBehind,
} from 'quenby-exports';
import { DraftDeleteButton } from './draft-delete-button';
import { DraftList } from './draft-list';
import { DraftListHeaderBar } from './draft-list-header-bar';
import { DraftListSendStatus } from './draft-list-send-status';
import { DraftListToolbar } from './draft-list-toolbar';

/** At the start other things are more urgent. */
const BEFORE_TIDYING_MS = 5000;

let tidying: ReturnType<typeof setTimeout> | undefined;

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
  // What one browser has left behind may be open in another.
  if (Platform.isBrowser()) return;
  const tidy = () => deleteLeftBehind().catch(error => AppEnv.reportError(error));
  tidying = setTimeout(() => void tidy(), BEFORE_TIDYING_MS);
}

export function deactivate(): void {
  clearTimeout(tidying);
  for (const [component] of components()) ComponentRegistry.unregister(component);
}
