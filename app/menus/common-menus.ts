/*
 * Builds the five menus that the macOS, Linux and Windows templates have in common, as plain data:
 * an entry names a command and does not run anything itself. Each platform's own template spreads
 * the result of `commonMenus` between or before its own entries. The surroundings are handed down
 * to the menus that differ by platform or by the presence of developer tools; the View and Thread
 * menus need neither. Labels are translated while the menus are being built, so a later change of
 * language does not reach a menu that already exists.
 */
import { localized } from '../src/intl';
import { dots, item, separator, type MenuItem } from './menu-item';

/** What the program runs on, as far as its menus differ. */
export interface MenuSurroundings {
  readonly platform: 'darwin' | 'linux' | 'win32';
  /**
   * Decides on two entries of the Developer menu; the rest of that menu is there either way.
   */
  readonly developerToolsAvailable: boolean;
}

/** The menus that every desktop has, in their order. */
export function commonMenus(surroundings: MenuSurroundings): MenuItem[] {
  // The order is what the person sees, and the menu bar test compares it for each platform.
  return [
    editMenu(surroundings),
    viewMenu(),
    threadMenu(),
    developerMenu(surroundings),
    windowMenu(surroundings),
  ];
}

function editMenu({ platform }: MenuSurroundings): MenuItem {
  // Only Linux gets these at the end of its Edit menu. The macOS template has them in its
  // application menu and the Windows one among its closing items, so adding them here for all
  // would show them twice. The separator is part of the list so that none is left dangling where
  // the list is not used.
  const settings = [
    separator(),
    item(localized('Preferences'), 'application:open-preferences'),
    item(dots(localized('Change Theme')), 'window:launch-theme-picker'),
    item(dots(localized('Install Theme')), 'window:install-package'),
  ];
  // The label's key carries `[menu]`, yet the menu bar test expects the bar to read plain `Edit`.
  // Keep the bracketed part when changing the key, and keep the `id` apart from the label, since
  // it stays the same in every language.
  return {
    id: 'Edit',
    label: localized('Edit [menu]'),
    submenu: [
      item(localized('Undo'), 'core:undo'),
      item(localized('Redo'), 'core:redo'),
      separator(),
      item(localized('Cut'), 'core:cut'),
      item(localized('Copy'), 'core:copy'),
      item(localized('Paste'), 'core:paste'),
      item(localized('Paste and Match Style'), 'core:paste-and-match-style'),
      item(localized('Select All'), 'core:select-all'),
      separator(),
      item(localized('Select All Read'), 'thread-list:select-read'),
      item(localized('Select All Unread'), 'thread-list:select-unread'),
      item(localized('Select All Starred'), 'thread-list:select-starred'),
      item(localized('Select All Unstarred'), 'thread-list:select-unstarred'),
      separator(),
      item(localized('Mark All as Read'), 'thread-list:mark-all-as-read'),
      separator(),
      {
        label: localized('Find'),
        submenu: [
          item(dots(localized('Find in Mailbox')), 'core:focus-search'),
          item(dots(localized('Find in Thread')), 'core:find-in-thread'),
          item(localized('Find Next'), 'core:find-in-thread-next'),
          item(localized('Find Previous'), 'core:find-in-thread-previous'),
        ],
      },
      ...(platform === 'linux' ? settings : []),
    ],
  };
}

function viewMenu(): MenuItem {
  // Both full-screen entries send the same toggle command, and the one for leaving starts out
  // hidden. The application menu's test expects it to become visible once the menu is built for a
  // window that is in full screen. The three layout modes come first, with two entries each, so
  // six entries stand before the first separator.
  return {
    id: 'View',
    label: localized('View'),
    submenu: [
      ...layoutMode(localized('Reading Pane Off'), 'list'),
      ...layoutMode(localized('Horizontal Reading Pane'), 'split'),
      ...layoutMode(localized('Vertical Reading Pane'), 'splitVertical'),
      separator(),
      item(localized('Go to Inbox'), 'navigation:go-to-inbox', { id: 'first' }),
      item(localized('Go to Starred'), 'navigation:go-to-starred'),
      item(localized('Go to Sent Mail'), 'navigation:go-to-sent'),
      item(localized('Go to Drafts'), 'navigation:go-to-drafts'),
      item(localized('Go to All Mail'), 'navigation:go-to-all'),
      separator(),
      item(localized('Enter Full Screen'), 'window:toggle-full-screen'),
      item(localized('Exit Full Screen'), 'window:toggle-full-screen', { visible: false }),
    ],
  };
}

/** The window has a handler for one of the two: the other is hidden. */
function layoutMode(label: string, mode: string): MenuItem[] {
  // Shared by both entries, which differ only in `checked` and in the end of their command. For
  // the mode `split` these are `navigation:split-mode-off`, unchecked, and
  // `navigation:split-mode-on`, checked. Since `hideWhenDisabled` is set on both, the person sees
  // one radio item per mode, provided that exactly one of the two commands has a handler. A new
  // mode needs both commands under these names.
  const radio: MenuItem = { type: 'radio', hideWhenDisabled: true };
  return [
    item(label, `navigation:${mode}-mode-off`, { ...radio, checked: false }),
    item(label, `navigation:${mode}-mode-on`, { ...radio, checked: true }),
  ];
}

function threadMenu(): MenuItem {
  // Entries with `hideWhenDisabled` are meant to vanish when their command is not available, such
  // as labels, archiving and importance; the others carry no such mark. `Save as .eml...` has its
  // dots in the translation key itself, whereas the entries that use `dots` have them added to the
  // translated text.
  return {
    id: 'Thread',
    label: localized('Thread'),
    submenu: [
      item(localized('Reply'), 'core:reply'),
      item(localized('Reply All'), 'core:reply-all'),
      item(localized('Forward'), 'core:forward'),
      item(localized('Forward as Attachment'), 'core:forward-as-attachment'),
      separator(),
      item(localized('Mark as Unread'), 'core:mark-as-unread'),
      item(localized('Mark as Read'), 'core:mark-as-read'),
      item(localized('Mark as Spam'), 'core:report-as-spam'),
      item(localized('Mark as Not Spam'), 'core:report-not-spam'),
      item(localized('Mark as Important'), 'core:mark-important', { hideWhenDisabled: true }),
      item(localized('Mark as Not Important'), 'core:mark-unimportant', {
        hideWhenDisabled: true,
      }),
      item(localized('Star'), 'core:star-item'),
      item(dots(localized('Snooze')), 'core:snooze-item'),
      separator(),
      item(dots(localized('Share this thread')), 'core:share-item-link'),
      item(localized('Copy mailbox permalink'), 'core:copy-mailbox-link'),
      item(localized('Save as .eml...'), 'core:save-as-eml'),
      separator(),
      item(localized('Remove from view'), 'core:remove-from-view'),
      item(localized('Remove and show next'), 'core:remove-and-next'),
      item(localized('Remove and show previous'), 'core:remove-and-previous'),
      separator(),
      item(localized('Move to Trash'), 'core:delete-item'),
      item(localized('Move to Archive'), 'core:archive-item', { hideWhenDisabled: true }),
      item(dots(localized('Move to Folder')), 'core:change-folders'),
      item(dots(localized('Apply Label')), 'core:change-labels', { hideWhenDisabled: true }),
      separator(),
      item(localized('Expand / collapse conversation'), 'message-list:toggle-expanded'),
    ],
  };
}

function developerMenu({ platform, developerToolsAvailable }: MenuSurroundings): MenuItem {
  // Gives back its items or an empty list, to be spread into a submenu. The separator after the
  // debug entry goes through it too: without the tools, the menu then begins with `Calendar
  // Preview` and not with a line.
  const onlyWithTools = (...items: MenuItem[]) => (developerToolsAvailable ? items : []);
  // Looked up by its `id` in the template's test. `Install a Plugin` sends the same command as
  // `Install Theme` elsewhere, so a change to what `window:install-package` does affects both.
  return {
    id: 'Developer',
    label: localized('Developer'),
    submenu: [
      ...onlyWithTools(
        item(localized('Run with Debug Flags'), 'application:toggle-dev', { type: 'checkbox' }),
        separator(),
      ),
      item(localized('Calendar Preview'), 'application:show-calendar'),
      separator(),
      item(dots(localized('Create a Plugin')), 'window:create-package'),
      item(dots(localized('Install a Plugin')), 'window:install-package'),
      separator(),
      item(localized('Reload'), 'window:reload'),
      ...onlyWithTools(item(localized('Toggle Developer Tools'), 'window:toggle-dev-tools')),
      item(localized('Toggle Component Regions'), 'window:toggle-component-regions'),
      item(localized('Toggle Screenshot Mode'), 'window:toggle-screenshot-mode'),
      separator(),
      ...(platform === 'darwin'
        ? [item(localized('Attach Drovan to Xcode'), 'window:attach-to-xcode')]
        : []),
      item(localized('Open Drovan Logs'), 'window:open-drovan-logs'),
    ],
  };
}

function windowMenu({ platform }: MenuSurroundings): MenuItem {
  // Two entries depend on this: outside macOS the message viewer gets a fixed accelerator, and on
  // macOS there is an entry that brings all windows to the front. Spreading `false` adds no
  // property, so the macOS entry has no `accelerator` at all.
  const isMac = platform === 'darwin';
  // The two separators with an `id` mark places for entries that are put in later. The application
  // menu's test finds the open windows listed between `Tasks` and `window-list-separator`;
  // renaming that `id` or moving the separator changes where they can go.
  return {
    id: 'Window',
    label: localized('Window'),
    submenu: [
      item(localized('Minimize'), 'application:minimize'),
      item(localized('Zoom'), 'application:zoom'),
      separator(),
      item(localized('Message Viewer'), 'application:show-main-window', {
        ...(!isMac && { accelerator: 'CmdOrCtrl+0' }),
      }),
      item(localized('Contacts'), 'application:show-contacts'),
      item(localized('Tasks'), 'application:show-tasks'),
      separator('window-list-separator'),
      separator('account-shortcuts-separator'),
      ...(isMac
        ? [item(localized('Bring All to Front'), 'application:bring-all-windows-to-front')]
        : []),
    ],
  };
}
