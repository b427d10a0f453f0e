import { ComponentRegistry, ExtensionRegistry, Tracking, localized } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { OpenTrackingButton } from './open-tracking-button';
import { OpenTrackingComposerExtension } from './open-tracking-composer-extension';
import { OpenTrackingIcon } from './open-tracking-icon';
import { OpenTrackingMessageStatus } from './open-tracking-message-status';

export function activate(): void {
  Tracking.migrateTrackingSetting(Tracking.OPEN_TRACKING_ID);
  const button = HasTutorialTip(OpenTrackingButton, {
    title: localized('See when recipients open this email'),
    instructions: localized(
      'When enabled, Quenby will notify you as soon as someone reads this message. Sending to a group? Quenby shows you which recipients opened your email so you can follow up with precision.',
    ),
  });
  ComponentRegistry.register(button, { role: 'Composer:ActionButton' });
  ComponentRegistry.register(OpenTrackingIcon, { role: 'ThreadListIcon' });
  ComponentRegistry.register(OpenTrackingMessageStatus, { role: 'MessageHeaderStatus' });
  ExtensionRegistry.Composer.register(OpenTrackingComposerExtension);
}

export function deactivate(): void {
  ComponentRegistry.unregister(OpenTrackingButton);
  ComponentRegistry.unregister(OpenTrackingIcon);
  ComponentRegistry.unregister(OpenTrackingMessageStatus);
  ExtensionRegistry.Composer.unregister(OpenTrackingComposerExtension);
}

export function serialize(): void {}
