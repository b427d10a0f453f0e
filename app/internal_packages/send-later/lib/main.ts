import { DatabaseStore } from 'quenby-exports';
import { handleMetadataExpiration } from './metadata-expiration';

let stopListening: (() => void) | undefined;

export function activate(): void {
  if (AppEnv.isMainWindow()) stopListening = DatabaseStore.listen(handleMetadataExpiration);
}

export function deactivate(): void {
  stopListening?.();
  stopListening = undefined;
}

export function serialize(): void {}
