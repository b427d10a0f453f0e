import { ComponentRegistry, ExtensionRegistry, localized } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { SnoozeAccountSidebarExtension } from './snooze-account-sidebar-extension';
import { QuickActionSnooze, ToolbarSnooze } from './snooze-buttons';
import { SnoozeMailLabel } from './snooze-mail-label';
import { SnoozePopover } from './snooze-popover';
import { SnoozeStore } from './snooze-store';

export { PLUGIN_ID } from './snoozed-thread';

export function activate(): void {
  const button = HasTutorialTip(ToolbarSnooze, {
    title: localized('Handle it later!'),
    instructions: localized(
      "Snooze this email and it'll return to your inbox later. Click here or swipe across the thread in your inbox to snooze.",
    ),
  });
  SnoozeStore.activate();
  ComponentRegistry.register(button, { role: 'ThreadActionsToolbarButton' });
  ComponentRegistry.register(QuickActionSnooze, { role: 'ThreadListQuickAction' });
  ComponentRegistry.register(SnoozeMailLabel, { role: 'Thread:MailLabel' });
  // For the thread list, which opens it when somebody swipes a row.
  ComponentRegistry.register(SnoozePopover, { role: 'ThreadList:SwipeLeftPopover' });
  ExtensionRegistry.AccountSidebar.register(SnoozeAccountSidebarExtension);
}

export function deactivate(): void {
  ComponentRegistry.unregister(ToolbarSnooze);
  ComponentRegistry.unregister(QuickActionSnooze);
  ComponentRegistry.unregister(SnoozeMailLabel);
  ComponentRegistry.unregister(SnoozePopover);
  ExtensionRegistry.AccountSidebar.unregister(SnoozeAccountSidebarExtension);
  SnoozeStore.deactivate();
}

export function serialize(): void {}
