/*
 * Builds the grouped list of commands for which shortcuts are shown, and names those that a web
 * page has to do without. The list is made anew on each call, with labels in the person's
 * language. It leaves nothing out by itself: the ids in WEB_HIDDEN_COMMANDS are in the result too,
 * so whoever shows it on a web page has to drop them. Both places must therefore spell an id the
 * same way.
 */
import { localized } from 'quenby-exports';

/**
 * One titled group of commands. It does not hold the keystrokes: the bindings of a command have to
 * be looked up by its id.
 */
export interface ShortcutSection {
  /**
   * Already in the person's language, so it is no fixed key to find a section by.
   */
  readonly title: string;
  /**
   * Pairs keep the order of the rows plain and can be destructured as command and label. The
   * command is an id such as 'core:reply' and must not be translated; the label is only for
   * reading.
   */
  readonly shortcuts: readonly (readonly [command: string, label: string])[];
}

/** They concern engines and labels, which a web page doesn't have. */
export const WEB_HIDDEN_COMMANDS: readonly string[] = [
  'window:sync-mail-now',
  'core:gmail-remove-from-view',
  'core:change-labels',
  'core:mark-important',
  'core:mark-unimportant',
];

/** The commands whose shortcuts the person sees, in two columns of three sections. */
export function displayedKeybindings(): readonly ShortcutSection[] {
  // The name is translated first and then put in for %@, so 'Cc' gives 'Focus the Cc field'. Each
  // language can thereby place the name where its grammar wants it.
  const focusField = (name: string) => localized('Focus the %@ field', name);
  // Built inside the function so that localized runs at the call and not when the module loads.
  // Among the actions, '(Gmail)' is joined on outside localized and so stays the same in each
  // language.
  return [
    {
      title: localized('Application'),
      shortcuts: [
        ['application:new-message', localized('New Message')],
        ['window:sync-mail-now', localized('Sync New Mail Now')],
        ['core:focus-search', localized('Search')],
      ],
    },
    {
      title: localized('Actions'),
      shortcuts: [
        ['core:reply', localized('Reply')],
        ['core:reply-all', localized('Reply All')],
        ['core:forward', localized('Forward')],
        ['core:archive-item', localized('Archive')],
        ['core:delete-item', localized('Trash')],
        ['core:remove-from-view', localized('Remove from view')],
        ['core:gmail-remove-from-view', localized('Gmail Remove from view')],
        ['core:star-item', localized('Star')],
        ['core:snooze-item', localized('Snooze')],
        ['core:change-labels', localized('Change Labels')],
        ['core:change-folders', localized('Change Folder')],
        ['core:mark-as-read', localized('Mark as Read')],
        ['core:report-as-spam', localized('Mark as Spam')],
        ['core:mark-as-unread', localized('Mark as Unread')],
        ['core:mark-important', `${localized('Mark as Important')} (Gmail)`],
        ['core:mark-unimportant', `${localized('Mark as Not Important')} (Gmail)`],
        ['thread-list:mark-all-as-read', localized('Mark All as Read')],
        ['core:remove-and-previous', localized('Remove and show previous')],
        ['core:remove-and-next', localized('Remove and show next')],
      ],
    },
    {
      title: localized('Selection'),
      shortcuts: [
        ['core:select-item', localized('Select conversation')],
        ['multiselect-list:select-all', localized('Select all conversations')],
        ['multiselect-list:deselect-all', localized('Deselect all conversations')],
        ['thread-list:select-read', localized('Select all read conversations')],
        ['thread-list:select-unread', localized('Select all unread conversations')],
        ['thread-list:select-starred', localized('Select all starred conversations')],
        ['thread-list:select-unstarred', localized('Select all unstarred conversations')],
      ],
    },
    {
      title: localized('Composer'),
      shortcuts: [
        ['composer:send-message', localized('Send message')],
        ['composer:focus-to', focusField(localized('To'))],
        ['composer:show-and-focus-cc', focusField(localized('Cc'))],
        ['composer:show-and-focus-bcc', focusField(localized('Bcc'))],
        ['contenteditable:insert-link', localized('Insert a link')],
        ['contenteditable:quote', localized('Insert a Quote Block')],
        ['contenteditable:numbered-list', localized('Insert Numbered List')],
        ['contenteditable:bulleted-list', localized('Insert a bulleted list')],
        ['contenteditable:indent', localized('Indent')],
        ['contenteditable:outdent', localized('Outdent')],
        ['contenteditable:underline', localized('Underline')],
        ['contenteditable:bold', localized('Toggle Bold')],
        ['contenteditable:italic', localized('Toggle Italic')],
        ['composer:select-attachment', localized('Select file attachment')],
      ],
    },
    {
      title: localized('Navigation'),
      shortcuts: [
        ['core:pop-sheet', localized('Return to conversation list')],
        ['core:focus-item', localized('Open selected conversation')],
        ['core:previous-item', localized('Move to newer conversation')],
        ['core:next-item', localized('Move to older conversation')],
        ['core:find-in-thread', localized('Find in thread')],
      ],
    },
    {
      title: localized('Jumping'),
      shortcuts: [
        ['navigation:go-to-inbox', localized('Go to Inbox')],
        ['navigation:go-to-starred', localized('Go to Starred')],
        ['navigation:go-to-sent', localized('Go to Sent Mail')],
        ['navigation:go-to-drafts', localized('Go to Drafts')],
        ['navigation:go-to-all', localized('Go to All Mail')],
      ],
    },
  ];
}
