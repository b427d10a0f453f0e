/** What changes events, to-dos, contacts and groups, which keep their ids whatever is read anew. */
export const davTaskClasses = [
  ...'SyncbackEventTask DestroyEventTask DestroyModelTask SyncbackTodoTask'.split(' '),
  ...'DestroyTodoTask SyncbackContactTask DestroyContactTask SyncbackContactGroupTask'.split(' '),
  ...'DestroyContactGroupTask ChangeContactGroupMembershipTask'.split(' '),
  ...'EventRSVPTask SendEventInviteTask'.split(' '),
];
