/*
 * Ties the store and the toolbar button to the life of the plugin: deactivate takes back both
 * things that activate sets up.
 */
import { ComponentRegistry } from 'quenby-exports';
import GithubStore from './github-store';
import ViewOnGithubButton from './view-on-github-button';

export function activate(): void {
  GithubStore.follow();
  ComponentRegistry.register(ViewOnGithubButton, { role: 'ThreadActionsToolbarButton' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(ViewOnGithubButton);
  GithubStore.stopListeningToAll();
}
