/*
 * Maps the core editing commands to handlers that choose by the event's target. Copy and cut run
 * in this document unless the target is an iframe, while both kinds of paste go to editFocused
 * whatever the target is. Undo and redo act on the text within a text input and on UndoRedoStore
 * elsewhere; select-all likewise falls back to the list of mail.
 */
import { hub } from '../global/hub';
import { editFocused } from '../platform/editing-bridge';
import type { CommandHandlers } from '../registries/command-registry';

export const TEXT_INPUT = [
  'webview',
  'textarea',
  'input:not([type])',
  ...['text', 'email', 'url', 'search', 'password', 'number', ''].map(
    type => `input[type="${type}"]`,
  ),
  '[contenteditable]',
  '[contenteditable] *',
].join(', ');

/** They act on the text that has the focus, or else on the mail in view. */
export const editingCommands: CommandHandlers = {
  'core:copy': ({ target }) =>
    isFrame(target) ? editFocused('copy') : document.execCommand('copy'),
  'core:cut': ({ target }) => (isFrame(target) ? editFocused('cut') : document.execCommand('cut')),
  'core:paste': () => editFocused('paste'),
  'core:paste-and-match-style': () => editFocused('pasteAndMatchStyle'),
  'core:undo': ({ target }) =>
    isTextInput(target) ? document.execCommand('undo') : hub().UndoRedoStore.undo(),
  'core:redo': ({ target }) =>
    isTextInput(target) ? document.execCommand('redo') : hub().UndoRedoStore.redo(),
  'core:select-all': ({ target }) =>
    isFrame(target) || isTextInput(target)
      ? editFocused('selectAll')
      : AppEnv.commands.dispatch('multiselect-list:select-all'),
};

/**
 * The focus inside a frame shows in this document as the iframe element, and execCommand here
 * would not reach the frame's content.
 */
function isFrame(target: EventTarget | null): boolean {
  return target instanceof HTMLIFrameElement;
}

function isTextInput(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(TEXT_INPUT);
}
