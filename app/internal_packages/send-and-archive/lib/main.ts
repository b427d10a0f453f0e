import { ExtensionRegistry } from 'quenby-exports';
import { SendAndArchiveExtension } from './send-and-archive-extension';

export function activate(): void {
  ExtensionRegistry.Composer.register(SendAndArchiveExtension);
}

export function deactivate(): void {
  ExtensionRegistry.Composer.unregister(SendAndArchiveExtension);
}
