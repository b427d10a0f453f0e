import { ComponentRegistry } from 'quenby-exports';
import { PhishingIndicator } from './phishing-indicator';

export function activate(): void {
  ComponentRegistry.register(PhishingIndicator, { role: 'MessageListHeaders' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(PhishingIndicator);
}
