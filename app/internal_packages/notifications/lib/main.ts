/*
 * Puts the notices and the two sidebar panels into the component registry when the package is
 * activated, and takes them out again when it is deactivated. The panels are placed by location;
 * the notices are registered under a role, by which NotifWrapper, itself one of the panels,
 * gathers them.
 */
import { ComponentRegistry, KestovaMailboxes, Platform, WorkspaceStore } from 'quenby-exports';
import { AccountErrorNotification } from './items/account-error-notification';
import { CertificateNotification } from './items/certificate-notification';
import { DefaultClientNotification } from './items/default-client-notification';
import { DevModeNotification } from './items/dev-mode-notification';
import { DisabledMailRulesNotification } from './items/disabled-mail-rules-notification';
import { FullMailboxNotification } from './items/full-mailbox-notification';
import { HiddenTrashNotification } from './items/hidden-trash-notification';
import { LostSessionNotification } from './items/lost-session-notification';
import { OfflineNotification } from './items/offline-notification';
import { RefusedMailboxNotification } from './items/refused-mailbox-notification';
import { UnreadableFolderNotification } from './items/unreadable-folder-notification';
import { UpdateNotification } from './items/update-notification';
import { NotifWrapper } from './notif-wrapper';
import { ActivitySidebar } from './sidebar/activity-sidebar';

/**
 * Chosen once, as the module loads, so deactivate() goes through the same components that
 * activate() registered.
 */
const notices = [
  DisabledMailRulesNotification,
  OfflineNotification,
  FullMailboxNotification,
  UnreadableFolderNotification,
  RefusedMailboxNotification,
  CertificateNotification,
  HiddenTrashNotification,
  // The others speak of the engines and the program on this computer.
  ...(Platform.isBrowser()
    ? []
    : [
        AccountErrorNotification,
        DefaultClientNotification,
        DevModeNotification,
        LostSessionNotification,
        UpdateNotification,
      ]),
];

const panels = [ActivitySidebar, NotifWrapper];

export function activate() {
  for (const panel of panels) {
    ComponentRegistry.register(panel, { location: WorkspaceStore.Location.RootSidebar });
  }
  // The role must stay the same string as in NotifWrapper's "matching", or the banners are
  // registered but never drawn there.
  for (const notice of notices) {
    ComponentRegistry.register(notice, { role: 'RootSidebar:Notifications' });
  }
  // Several windows can be open at once, and the sync is started from the main one alone. In a
  // browser it is not started here at all.
  if (!Platform.isBrowser() && AppEnv.isMainWindow()) {
    KestovaMailboxes.startKestovaMailboxSync();
  }
}

export function deactivate() {
  for (const component of [...panels, ...notices]) ComponentRegistry.unregister(component);
}
