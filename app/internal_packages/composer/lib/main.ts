import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { ComposeButton } from './compose-button';
import { ComposerViewForDraftClientId } from './composer-view-for-draft-client-id';
import { ComposerWithWindowProps } from './composer-with-window-props';

const MINIMUM_SIZE = [480, 250] as const;

export function activate(): void {
  const { Location } = WorkspaceStore;
  if (AppEnv.isMainWindow()) {
    ComponentRegistry.register(ComposerViewForDraftClientId, { role: 'Composer' });
    ComponentRegistry.register(ComposeButton, { location: Location.RootSidebar!.Toolbar });
  } else if (AppEnv.isThreadWindow()) {
    ComponentRegistry.register(ComposerViewForDraftClientId, { role: 'Composer' });
  } else {
    AppEnv.getCurrentWindow().setMinimumSize(...MINIMUM_SIZE);
    ComponentRegistry.register(ComposerWithWindowProps, { location: Location.Center });
  }
}

export function deactivate(): void {
  if (AppEnv.isMainWindow()) {
    ComponentRegistry.unregister(ComposerViewForDraftClientId);
    ComponentRegistry.unregister(ComposeButton);
  } else if (AppEnv.isThreadWindow()) {
    ComponentRegistry.unregister(ComposerViewForDraftClientId);
  } else {
    ComponentRegistry.unregister(ComposerWithWindowProps);
  }
}
