import type { CommandHandlers } from '../../registries/command-registry';
import { plugins } from './conversion';
import type { LiveEditor } from './document-model';
import type { ComposerEditorPlugin } from './editor-plugin';
import { syncSelection } from './sync-selection';

/** The window's own commands for undoing reach the web engine only, which has nothing to undo here. */
const undoing: NonNullable<ComposerEditorPlugin['appCommands']> = {
  'core:undo': (event, editor) => {
    event.stopPropagation();
    editor.undo();
  },
  'core:redo': (event, editor) => {
    event.stopPropagation();
    editor.redo();
  },
};

/** The commands that the editor and its plug-ins hear while the person writes in it. */
export function editorCommands(
  editor: LiveEditor,
  isMounted: { readonly current: boolean },
): CommandHandlers {
  const handlers = [undoing, ...plugins.map(({ appCommands = {} }) => appCommands)];
  const commands = handlers.flatMap(Object.entries<(typeof undoing)[string]>);
  return Object.fromEntries(
    commands.map(([command, handle]) => [
      command,
      (event: Event) => {
        // The address of a link is a text of its own.
        const isElsewhere = event.target instanceof HTMLInputElement;
        if (!isMounted.current || isElsewhere) return;
        syncSelection(editor);
        handle(event, editor);
      },
    ]),
  );
}
