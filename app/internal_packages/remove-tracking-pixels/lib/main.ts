import {
  ComposerExtension,
  ExtensionRegistry,
  MessageViewExtension,
  type Message,
} from 'quenby-exports';
import { removeTrackingPixels } from './tracking-pixels';

class TrackingPixelsMessageExtension extends MessageViewExtension {
  static override formatMessageBody({ message }: { message: Message }): void {
    removeTrackingPixels(message);
  }
}

class TrackingPixelsComposerExtension extends ComposerExtension {
  static override prepareNewDraft({ draft }: { draft: Message }): void {
    removeTrackingPixels(draft);
  }
}

export function activate(): void {
  ExtensionRegistry.MessageView.register(TrackingPixelsMessageExtension);
  ExtensionRegistry.Composer.register(TrackingPixelsComposerExtension);
}

export function deactivate(): void {
  ExtensionRegistry.MessageView.unregister(TrackingPixelsMessageExtension);
  ExtensionRegistry.Composer.unregister(TrackingPixelsComposerExtension);
}
