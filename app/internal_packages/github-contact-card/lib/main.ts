import { ComponentRegistry } from 'quenby-exports';
import GithubContactCardSection from './github-contact-card-section';
import GithubUserStore from './github-user-store';

export function activate(): void {
  GithubUserStore.follow();
  ComponentRegistry.register(GithubContactCardSection, { role: 'MessageListSidebar:ContactCard' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(GithubContactCardSection);
  // No address may leave the computer any more.
  GithubUserStore.stopListeningToAll();
}
