import { HasTutorialTip } from 'quenby-component-kit';
import { ComponentRegistry, WorkspaceStore, localized } from 'quenby-exports';
import { ModeToggle } from './mode-toggle';

const ToggleWithTip = HasTutorialTip(ModeToggle, {
  title: localized('Compose with context'),
  instructions: localized(
    'Quenby shows you everything about your contacts right inside your inbox. See LinkedIn profiles, Twitter bios, message history, and more.',
  ),
});

/** The same button in the toolbar of another sheet. There is one component for each name. */
const ToggleOfConversation = Object.assign(() => <ToggleWithTip />, {
  displayName: 'ModeToggleList',
  containerRequired: false,
});

export function activate(): void {
  const { Thread, Threads } = WorkspaceStore.Sheet;
  ComponentRegistry.register(ToggleWithTip, {
    location: Threads!.Toolbar.Right,
    modes: ['split', 'splitVertical'],
  });
  ComponentRegistry.register(ToggleOfConversation, {
    location: Thread!.Toolbar.Right,
    modes: ['list'],
  });
}

export function deactivate(): void {
  ComponentRegistry.unregister(ToggleWithTip);
  ComponentRegistry.unregister(ToggleOfConversation);
}
