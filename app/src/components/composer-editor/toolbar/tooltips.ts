import { localized } from '../../../intl';
import { isMac } from '../../../platform';

/** What each control of the toolbar changes, with the command that does the same. */
const CONTROL_TEXTS: Readonly<Record<string, readonly [title: string, command?: string]>> = {
  bold: ['Bold', 'contenteditable:bold'],
  italic: ['Italic', 'contenteditable:italic'],
  underline: ['Underline', 'contenteditable:underline'],
  strike: ['Strikethrough'],
  color: ['Text color'],
  face: ['Font'],
  size: ['Text size'],
  templatevar: ['Template field'],
  emoji: ['Emoji'],
  link: ['Link', 'contenteditable:insert-link'],
  blockquote: ['Quote', 'contenteditable:quote'],
  code: ['Code'],
  ol_list: ['Numbered list', 'contenteditable:numbered-list'],
  ul_list: ['Bulleted list', 'contenteditable:bulleted-list'],
};

export function tooltipOf(type: string): string {
  const [title, command] = CONTROL_TEXTS[type] ?? [type];
  const [keystroke] = command ? AppEnv.keymaps.getBindingsForCommand(command) : [];
  return keystroke ? `${localized(title)} (${writtenKeystroke(keystroke)})` : localized(title);
}

function writtenKeystroke(keystroke: string): string {
  const names: Record<string, string> = isMac()
    ? { mod: '⌘', shift: '⇧', alt: '⌥', ctrl: '⌃' }
    : { mod: 'Ctrl', shift: 'Shift', alt: 'Alt', ctrl: 'Ctrl' };
  const keys = keystroke.split('+').map(key => names[key] ?? key.toUpperCase());
  return keys.join(isMac() ? '' : '+');
}
