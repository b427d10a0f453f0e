/*
 * Registers MessageAttachments under the role of that name on activation, and unregisters it on
 * deactivation.
 */
import { ComponentRegistry } from 'quenby-exports';
import MessageAttachments from './message-attachments';

export function activate() {
  ComponentRegistry.register(MessageAttachments, { role: 'MessageAttachments' });
}

export function deactivate() {
  ComponentRegistry.unregister(MessageAttachments);
}
