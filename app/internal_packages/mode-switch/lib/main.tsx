import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { ModeToggle } from './mode-toggle';

/** The same button in the toolbar of another sheet. There is one component for each name. */
const ToggleOfConversation = Object.assign(() => <ModeToggle />, {
  displayName: 'ModeToggleList',
  containerRequired: false,
});

export function activate(): void {
  const { Thread, Threads } = WorkspaceStore.Sheet;
  ComponentRegistry.register(ModeToggle, {
    location: Threads!.Toolbar.Right,
    modes: ['split', 'splitVertical'],
  });
  ComponentRegistry.register(ToggleOfConversation, {
    location: Thread!.Toolbar.Right,
    modes: ['list'],
  });
}

export function deactivate(): void {
  ComponentRegistry.unregister(ModeToggle);
  ComponentRegistry.unregister(ToggleOfConversation);
}
