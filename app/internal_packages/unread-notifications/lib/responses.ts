/*
 * Supplies the buttons of a new-mail notification and carries out what comes back from it: opening
 * the thread, pressing a button or sending a quick reply. `buttons` and `respond` rely on one
 * table, so the index that is reported for a pressed button has to be its place in that table.
 */
import {
  Actions,
  FocusedPerspectiveStore,
  TaskFactory,
  localized,
  type Message,
  type NotificationActivation,
  type NotificationOptions,
  type Thread,
} from 'quenby-exports';

export interface Announced {
  readonly message: Message;
  readonly thread: Thread;
}

const SOURCE = 'Notification Action';

/** By their place in the notification. */
const BUTTONS = [
  {
    // A function, so that the label is looked up whenever a notification is built and not once at
    // load.
    text: () => localized('Mark as Read'),
    press: (thread: Thread) =>
      Actions.queueTasks(
        TaskFactory.tasksForSettingUnread({ threads: [thread], unread: false, source: SOURCE }),
      ),
  },
  {
    text: () => localized('Archive'),
    press: (thread: Thread) =>
      Actions.queueTasks(TaskFactory.tasksForArchiving({ threads: [thread], source: SOURCE })),
  },
];

export function buttons(): NotificationOptions['actions'] {
  return BUTTONS.map(({ text }) => ({ type: 'button', text: text() }));
}

/** Does what the person has asked for in the notification of a message. */
export function respond(
  { message, thread }: Announced,
  { activationType, response, actionIndex = -1 }: NotificationActivation,
): void {
  // Index 0 marks as read and 1 archives; without an index, -1 finds no button and nothing
  // happens. An empty reply is dropped as well.
  if (activationType === 'clicked') openThread(thread);
  else if (activationType === 'action') BUTTONS[actionIndex]?.press(thread);
  else if (response) Actions.sendQuickReply({ thread, message }, response);
}

function openThread(thread: Thread | undefined): void {
  AppEnv.displayWindow();
  if (!thread) {
    void AppEnv.showErrorDialog(localized("Can't find that thread"));
    return;
  }
  // Preferences may lie over the list.
  Actions.popToRootSheet();
  FocusedPerspectiveStore.listThread(thread);
  Actions.setFocus({ collection: 'thread', item: thread });
}
