import { ComponentRegistry, ExtensionRegistry, QuotedPicturesStore } from 'quenby-exports';
import { AutoloadImagesExtension } from './autoload-images-extension';
import { AutoloadImagesHeader } from './autoload-images-header';
import { AutoloadImagesStore } from './autoload-images-store';

export function activate(): void {
  ExtensionRegistry.MessageView.register(AutoloadImagesExtension);
  ComponentRegistry.register(AutoloadImagesHeader, { role: 'message:BodyHeader' });
  QuotedPicturesStore.setPermissions(AutoloadImagesStore);
}

export function deactivate(): void {
  ExtensionRegistry.MessageView.unregister(AutoloadImagesExtension);
  ComponentRegistry.unregister(AutoloadImagesHeader);
  QuotedPicturesStore.setPermissions(null);
}
