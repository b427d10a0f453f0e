/** What changes events, to-dos, contacts and groups, which keep their ids whatever is read anew. */
export const davTaskClasses = [
  ...['SyncbackEventTask', 'DestroyEventTask', 'DestroyModelTask', 'SyncbackTodoTask'],
  ...['DestroyTodoTask', 'SyncbackContactTask', 'DestroyContactTask', 'SyncbackContactGroupTask'],
  ...['DestroyContactGroupTask', 'ChangeContactGroupMembershipTask'],
  ...['EventRSVPTask', 'SendEventInviteTask'],
];
