import { ComponentRegistry, ExtensionRegistry } from 'quenby-exports';
import { EventHeaderContainer } from './event-header-container';
import { HideICSAttachmentExtension } from './hide-ics-attachment-extension';

export function activate(): void {
  ExtensionRegistry.MessageView.register(HideICSAttachmentExtension);
  ComponentRegistry.register(EventHeaderContainer, { role: 'message:BodyHeader' });
}

export function deactivate(): void {
  ExtensionRegistry.MessageView.unregister(HideICSAttachmentExtension);
  ComponentRegistry.unregister(EventHeaderContainer);
}
