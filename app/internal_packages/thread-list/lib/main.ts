import { ComponentRegistry, DateUtils, Platform, WorkspaceStore } from 'quenby-exports';
import { followFoldersInView } from './folders-in-view';
import { followMarkedUnread } from './left-unread';
import { MessageListHeaderBar } from './message-list-header-bar';
import * as OpenThreadFromWeb from './open-thread-from-web';
import { ToolbarRole } from './injects-toolbar-buttons';
import { QuenbyCommandBar } from './quenby-command-bar';
import { SelectedItemsStack } from './selected-items-stack';
import { FlagButtons, MoveButtons } from './thread-action-buttons';
import { DownButton, UpButton } from './thread-arrow-buttons';
import { ThreadList } from './thread-list';
import { ThreadListEmptyFolderBar } from './thread-list-empty-folder-bar';
import { ThreadListHeaderBar } from './thread-list-header-bar';
import { ThreadListVertical } from './thread-list-vertical';
import { MessageListToolbar, ThreadListToolbar } from './thread-toolbars';

const components = () => {
  const list = WorkspaceStore.Location.ThreadList!;
  const message = WorkspaceStore.Location.MessageList!;
  const headerPlace = { location: message, modes: ['split', 'list', 'splitVertical'] };
  // Those of one place are shown in this order.
  return [
    [ThreadListHeaderBar, { location: list, modes: ['split', 'list', 'splitVertical'] }],
    // Below: the buttons above stay where they are in every other mailbox, and this one deletes everything.
    [ThreadListEmptyFolderBar, { location: list }],
    [ThreadList, { location: list, role: 'ThreadList', modes: ['split', 'list'] }],
    [ThreadListVertical, { location: list, modes: ['splitVertical'] }],
    // One or the other: each shortcut belongs to a button, and would act twice.
    ...(Platform.isBrowser()
      ? ([
          [MessageListHeaderBar, headerPlace],
          [QuenbyCommandBar, { location: WorkspaceStore.Sheet.Global!.Header }],
        ] as const)
      : ([[MessageListToolbar, { location: message.Toolbar }]] as const)),
    [SelectedItemsStack, { location: message, modes: ['split'] }],
    [ThreadListToolbar, { location: list.Toolbar, modes: ['list'] }],
    [DownButton, { location: message.Toolbar, modes: ['list'] }],
    [UpButton, { location: message.Toolbar, modes: ['list'] }],
    [MoveButtons, { role: ToolbarRole }],
    [FlagButtons, { role: ToolbarRole }],
  ] as const;
};

let stopFollowing: (() => void)[] = [];

export function activate(): void {
  OpenThreadFromWeb.activate();
  for (const [component, place] of components()) ComponentRegistry.register(component, place);
  stopFollowing = [followFoldersInView(), followMarkedUnread()];
  // Rows tell dates. What knows these loads while the first mail is on its way from the database.
  requestIdleCallback(() => void DateUtils.shortTimeString);
}

export function deactivate(): void {
  for (const stop of stopFollowing) stop();
  for (const [component] of components()) ComponentRegistry.unregister(component);
}
