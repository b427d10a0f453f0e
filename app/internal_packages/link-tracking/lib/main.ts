import { ComponentRegistry, ExtensionRegistry, Tracking, localized } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { LinkTrackingButton } from './link-tracking-button';
import { LinkTrackingComposerExtension } from './link-tracking-composer-extension';
import { LinkTrackingMessageExtension } from './link-tracking-message-extension';

export function activate(): void {
  Tracking.migrateTrackingSetting(Tracking.LINK_TRACKING_ID);
  const button = HasTutorialTip(LinkTrackingButton, {
    title: localized('Track links in this email'),
    instructions: localized(
      'When link tracking is turned on, Quenby will notify you when recipients click links in this email.',
    ),
  });
  ComponentRegistry.register(button, { role: 'Composer:ActionButton' });
  ExtensionRegistry.Composer.register(LinkTrackingComposerExtension);
  ExtensionRegistry.MessageView.register(LinkTrackingMessageExtension);
}

export function deactivate(): void {
  ComponentRegistry.unregister(LinkTrackingButton);
  ExtensionRegistry.Composer.unregister(LinkTrackingComposerExtension);
  ExtensionRegistry.MessageView.unregister(LinkTrackingMessageExtension);
}

export function serialize(): void {}
