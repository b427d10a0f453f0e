import { ComponentRegistry, ExtensionRegistry } from 'quenby-exports';
import { AutoloadImagesExtension } from './autoload-images-extension';
import { AutoloadImagesHeader } from './autoload-images-header';

export function activate(): void {
  ExtensionRegistry.MessageView.register(AutoloadImagesExtension);
  ComponentRegistry.register(AutoloadImagesHeader, { role: 'message:BodyHeader' });
}

export function deactivate(): void {
  ExtensionRegistry.MessageView.unregister(AutoloadImagesExtension);
  ComponentRegistry.unregister(AutoloadImagesHeader);
}
