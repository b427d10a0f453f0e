/*
 * Puts the inbox component into the thread list's place on activation and takes it out again on
 * deactivation.
 */
import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { PlainInbox } from './plain-inbox';

export function activate() {
  ComponentRegistry.register(PlainInbox, { location: WorkspaceStore.Location.ThreadList });
}

export function deactivate() {
  ComponentRegistry.unregister(PlainInbox);
}
