import { ExtensionRegistry, MessageViewExtension } from 'quenby-exports';
import { applyToDocument, endScreenshotMode, toggleScreenshotMode } from './screenshot-mode';

/** Messages have documents of their own. */
class ScreenshotModeMessageExtension extends MessageViewExtension {
  static override renderedMessageBodyIntoDocument({ document }: { document: Document }): void {
    applyToDocument(document);
  }
}

let command: { dispose(): void } | undefined;

export function activate(): void {
  ExtensionRegistry.MessageView.register(ScreenshotModeMessageExtension);
  command = AppEnv.commands.add(
    document.body,
    'window:toggle-screenshot-mode',
    toggleScreenshotMode,
  );
}

export function deactivate(): void {
  command?.dispose();
  endScreenshotMode();
  ExtensionRegistry.MessageView.unregister(ScreenshotModeMessageExtension);
}
