import { ComponentRegistry, DatabaseStore, localized } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { handleMetadataExpiration } from './metadata-expiration';
import { SendLaterButton } from './send-later-button';
import { SendLaterStatus } from './send-later-status';

let stopListening: (() => void) | undefined;

export function activate(): void {
  const button = HasTutorialTip(SendLaterButton, {
    title: localized('Send on your own schedule'),
    instructions: localized(
      'Schedule this message to send at the ideal time. Quenby makes it easy to control the fabric of spacetime!',
    ),
  });
  ComponentRegistry.register(button, { role: 'Composer:ActionButton' });
  ComponentRegistry.register(SendLaterStatus, { role: 'DraftList:DraftStatus' });
  if (AppEnv.isMainWindow()) stopListening = DatabaseStore.listen(handleMetadataExpiration);
}

export function deactivate(): void {
  ComponentRegistry.unregister(SendLaterButton);
  ComponentRegistry.unregister(SendLaterStatus);
  stopListening?.();
  stopListening = undefined;
}

export function serialize(): void {}
