import {
  Actions,
  ComponentRegistry,
  DatabaseStore,
  MailboxPerspective,
  Thread,
  WorkspaceStore,
} from 'quenby-exports';
import MessageList from './message-list';
import MessageListHiddenMessagesToggle from './message-list-hidden-messages-toggle';
import { SidebarViewSwitcher } from './sidebar-view-switcher';

export function activate() {
  if (AppEnv.isMainWindow()) {
    const { MessageListSidebar, MessageList: location } = WorkspaceStore.Location;
    ComponentRegistry.register(MessageList, { location });
    ComponentRegistry.register(SidebarViewSwitcher, { location: MessageListSidebar });
  } else {
    ComponentRegistry.register(MessageList, { location: WorkspaceStore.Location.Center });
    showConversationOfWindow();
  }
  ComponentRegistry.register(MessageListHiddenMessagesToggle, { role: 'MessageListHeaders' });
}

export function deactivate() {
  ComponentRegistry.unregister(MessageList);
  ComponentRegistry.unregister(SidebarViewSwitcher);
  ComponentRegistry.unregister(MessageListHiddenMessagesToggle);
}

/** A window for one conversation is told which one, and from which mailbox it was opened. */
function showConversationOfWindow() {
  const { threadId, perspectiveJSON } = AppEnv.getWindowProps();
  void DatabaseStore.find(Thread, threadId).then(item =>
    Actions.setFocus({ collection: 'thread', item }),
  );
  const perspective = MailboxPerspective.fromJSON(perspectiveJSON);
  if (perspective) Actions.focusMailboxPerspective(perspective);
}
