import { ComponentRegistry } from 'quenby-exports';
import { UnsubscribeHeaderContainer } from './unsubscribe-header';

export function activate(): void {
  ComponentRegistry.register(UnsubscribeHeaderContainer, { role: 'message:BodyHeader' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(UnsubscribeHeaderContainer);
}
