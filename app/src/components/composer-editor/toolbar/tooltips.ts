import { localized } from '../../../intl';
import { hasMacKeys } from '../../../platform';

/** What each control of the toolbar changes. */
const CONTROL_TEXTS: Readonly<Record<string, string>> = {
  bold: 'Bold',
  italic: 'Italic',
  underline: 'Underline',
  strike: 'Strikethrough',
  color: 'Text color',
  face: 'Font',
  size: 'Text size',
  templatevar: 'Template field',
  emoji: 'Emoji',
  link: 'Link',
  blockquote: 'Quote',
  code: 'Code',
  ol_list: 'Numbered list',
  ul_list: 'Bulleted list',
};

/** The command that does the same, and may have a key. */
const COMMANDS: Readonly<Record<string, string>> = {
  bold: 'contenteditable:bold',
  italic: 'contenteditable:italic',
  underline: 'contenteditable:underline',
  link: 'contenteditable:insert-link',
  blockquote: 'contenteditable:quote',
  ol_list: 'contenteditable:numbered-list',
  ul_list: 'contenteditable:bulleted-list',
};

export function tooltipOf(type: string): string {
  const title = localized(CONTROL_TEXTS[type] ?? type);
  const command = COMMANDS[type];
  const [keystroke] = command ? AppEnv.keymaps.getBindingsForCommand(command) : [];
  return keystroke ? `${title} (${writtenKeystroke(keystroke)})` : title;
}

function writtenKeystroke(keystroke: string): string {
  const names: Record<string, string> = hasMacKeys()
    ? { mod: '⌘', shift: '⇧', alt: '⌥', ctrl: '⌃' }
    : { mod: 'Ctrl', shift: 'Shift', alt: 'Alt', ctrl: 'Ctrl' };
  const keys = keystroke.split('+').map(key => names[key] ?? key.toUpperCase());
  return keys.join(hasMacKeys() ? '' : '+');
}
