import { ComponentRegistry, ExtensionRegistry, localized } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { NotificationExplanationMessageHeader } from './notification-explanation-message-header';
import { ScheduledReminderThreadHeader } from './scheduled-reminder-thread-header';
import { SendRemindersAccountSidebarExtension } from './send-reminders-account-sidebar-extension';
import { SendRemindersComposerButton } from './send-reminders-composer-button';
import { SendRemindersStore } from './send-reminders-store';
import { SendRemindersThreadListExtension } from './send-reminders-thread-list-extension';
import { SendRemindersThreadTimestamp } from './send-reminders-thread-timestamp';
import { SendRemindersToolbarButton } from './send-reminders-toolbar-button';

export function activate(): void {
  const composerButton = HasTutorialTip(SendRemindersComposerButton, {
    title: localized('Get reminded!'),
    instructions: localized(
      "Get reminded if you don't receive a reply for this message within a specified time.",
    ),
  });
  ComponentRegistry.register(composerButton, { role: 'Composer:ActionButton' });
  ComponentRegistry.register(SendRemindersToolbarButton, { role: 'ThreadActionsToolbarButton' });
  ComponentRegistry.register(SendRemindersThreadTimestamp, { role: 'ThreadListTimestamp' });
  ComponentRegistry.register(NotificationExplanationMessageHeader, { role: 'MessageHeader' });
  ComponentRegistry.register(ScheduledReminderThreadHeader, { role: 'MessageListHeaders' });
  ExtensionRegistry.ThreadList.register(SendRemindersThreadListExtension);
  ExtensionRegistry.AccountSidebar.register(SendRemindersAccountSidebarExtension);
  SendRemindersStore.activate();
}

export function deactivate(): void {
  ComponentRegistry.unregister(SendRemindersComposerButton);
  ComponentRegistry.unregister(SendRemindersToolbarButton);
  ComponentRegistry.unregister(SendRemindersThreadTimestamp);
  ComponentRegistry.unregister(NotificationExplanationMessageHeader);
  ComponentRegistry.unregister(ScheduledReminderThreadHeader);
  ExtensionRegistry.ThreadList.unregister(SendRemindersThreadListExtension);
  ExtensionRegistry.AccountSidebar.unregister(SendRemindersAccountSidebarExtension);
  SendRemindersStore.deactivate();
}

export function serialize(): void {}
