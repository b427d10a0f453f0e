import { LeavingPart, MultiselectToolbar, useLeavingItems } from 'quenby-component-kit';
import { useMemo } from 'react';
import {
  InjectsToolbarButtons,
  ToolbarRole,
  type ThreadToolbarProps,
} from './injects-toolbar-buttons';
import { openOrSelectedThreads } from './threads-acted-on';

const FADE_MS = 125;

/** Over the list while conversations are selected in it. */
function SelectionToolbar({ items, selection, injectedButtons }: ThreadToolbarProps) {
  return (
    <MultiselectToolbar
      collection="thread"
      selectionCount={items.length}
      toolbarElement={injectedButtons}
      onClearSelection={() => selection.clear()}
    />
  );
}
SelectionToolbar.displayName = 'ThreadListToolbar';

export const ThreadListToolbar = InjectsToolbarButtons(SelectionToolbar, {
  extraRoles: [`ThreadList:${ToolbarRole}`],
});

/** Above the open conversation. */
function ConversationToolbar({ items, injectedButtons }: ThreadToolbarProps) {
  const groups = useMemo(
    () => (items.length > 0 ? [{ key: 'buttons', injectedButtons }] : []),
    [items],
  );
  return useLeavingItems(groups, FADE_MS).map(({ key, isLeaving, ...group }) => (
    <LeavingPart
      key={key}
      className={isLeaving ? 'message-toolbar-items leaving' : 'message-toolbar-items'}
      style={{ order: -200 }}
      isLeaving={isLeaving}
    >
      {group.injectedButtons}
    </LeavingPart>
  ));
}
ConversationToolbar.displayName = 'MessageListToolbar';

export const MessageListToolbar = InjectsToolbarButtons(ConversationToolbar, {
  getObservable: openOrSelectedThreads,
  extraRoles: [`MessageList:${ToolbarRole}`],
});
