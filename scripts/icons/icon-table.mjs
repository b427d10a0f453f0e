/**
 * The program's icons: the name that views ask for, and the shape of the Lucide set that is drawn for
 * it, or one of our own in `own-shapes.mjs`. For a new icon, add a line.
 *
 * Most are used as masks and get their colour from the style sheets. An icon with a colour is shown
 * as it is.
 */
const drawn = (options, shapes) =>
  Object.fromEntries(Object.entries(shapes).map(([name, shape]) => [name, { shape, ...options }]));

/** For pictures that themes turn round when they are dark. */
const DARK = '#3a3833';
/** In the middle between light and dark, to be legible on both. */
const ACCENT = '#6a78e8';
/**
 * Reaches an entry in two ways: written into it as `colour`, as for the draft pencil and the error
 * banner, or through the options of `drawn`, which copies them into the entry of each name in that
 * call. So `drawn({ size: 28, colour: RED }, { 'file-pdf': 'file-text' })` yields `'file-pdf': {
 * shape: 'file-text', size: 28, colour: '#d9534a' }`. A new value here changes all three of these
 * icons. A name that needs another colour than its neighbours has to leave their `drawn` call,
 * since the options hold for the whole group.
 */
const RED = '#d9534a';
/**
 * Marks warnings, and also the attachments that are slides or archives; there the shape tells the
 * two kinds apart, `file-chart-pie` against `file-archive`, while the colour is shared. Having a
 * colour at all matters as much as which one: `tiny-warning-sign` and `account-warning` both draw
 * `triangle-alert`, but the second gives no colour and so remains a mask for the style sheets to
 * tint. Taking the constant out of an entry therefore changes how that icon has to be shown, and
 * not just its tone.
 */
const AMBER = '#d9962b';
/**
 * The same value stands in `draw-tracking-icons.mjs`, which declares its own constant because this
 * module exports none of its colours. There it fills the dot of a visited link and draws the
 * link-tracking package's icon from `mouse-pointer-click`, the shape that `icon-activity-linkopen`
 * has here. A change has to be made in both places, or the two pictures of that shape no longer
 * match. The same holds for `ACCENT` and `GREY`. Here it also colours the attachments that are
 * spreadsheets.
 */
const GREEN = '#3f9a63';
/**
 * Used for `file-doc`, `file-docx` and `file-odt` and nothing else in this table. These share both
 * the shape `file-text` and the size 28 with `file-pdf` and `file-txt`, so the colour alone tells
 * the kinds apart: blue here, red for the PDF, grey for plain text. Bringing this value close to
 * `GREY` or `RED` would make attachments of different kinds look the same in a message, although
 * their entries still differ.
 */
const BLUE = '#4a86d8';
/**
 * For what should not stand out: attachments of plain text or without a picture of their own, the
 * chevrons of a select box, and the three spinners. The spinners name it directly and have no
 * `shape`, so they don't pass through `drawn`. Like the other colours it has to be declared above
 * the tables, because their literals are worked out as the module loads, and reading a `const`
 * before its line throws a ReferenceError. `draw-tracking-icons.mjs` repeats the value for the dot
 * of an unvisited link.
 */
const GREY = '#85817a';

/**
 * Spreads the groups into one flat object, so a name must be unique across all groups: a repeated
 * one silently takes the later entry. Several names may share a shape, and `isFilled` can be the
 * whole difference, as between `toolbar-star` and `toolbar-star-selected`. `height` is given where
 * a picture is not square, for shapes drawn in their own size instead of on the grid of 24. It
 * must fit the drawing: in `empty-figures` the last frame starts at 254 + 1, is 104 wide and has
 * half its stroke of 2 outside, which ends at 360, the `size` given here.
 */
export const icons = {
  // Window and toolbars
  ...drawn(
    { size: 18 },
    {
      'sheet-back': 'chevron-left',
      'windows-menu-icon': 'menu',
      'toolbar-compose': 'square-pen',
      'toolbar-archive': 'archive',
      'toolbar-trash': 'trash-2',
      'toolbar-spam': 'octagon-alert',
      'toolbar-not-spam': 'shield-check',
      'toolbar-star': 'star',
      'toolbar-markasread': 'mail-open',
      'toolbar-markasunread': 'mail',
      'toolbar-movetofolder': 'folder-input',
      'toolbar-tag': 'tag',
      'toolbar-snooze': 'clock',
      'toolbar-reply': 'reply',
      'toolbar-reply-all': 'reply-all',
      'toolbar-forward': 'forward',
      'toolbar-up-arrow': 'chevron-up',
      'toolbar-down-arrow': 'chevron-down',
      'toolbar-person-sidebar': 'panel-right',
      'toolbar-calendar': 'calendar',
      'toolbar-settings': 'settings',
      'toolbar-bulb-on': 'sun',
      'toolbar-bulb-off': 'moon',
      'toolbar-export-contact': 'upload',
      'icon-toolbar-activity': 'activity',
      'ic-toolbar-native-reminder': 'alarm-clock',
      'toolbar-add-to-tasks': 'list-todo',
    },
  ),
  'toolbar-star-selected': { shape: 'star', size: 18, isFilled: true },

  // Sidebar: folders and labels by their role, and the views beside them
  ...drawn(
    { size: 16 },
    {
      inbox: 'inbox',
      important: 'bookmark',
      snoozed: 'clock',
      sent: 'send',
      drafts: 'file-pen-line',
      all: 'mails',
      spam: 'octagon-alert',
      archive: 'archive',
      trash: 'trash-2',
      starred: 'star',
      unread: 'mail',
      folder: 'folder',
      label: 'tag',
      tag: 'tag',
      reminders: 'alarm-clock',
      activity: 'activity',
      'icon-sidebar-addcategory': 'plus',
      person: 'user-round',
      people: 'users-round',
    },
  ),

  // The list of conversations
  ...drawn(
    { size: 16 },
    {
      'icon-thread-disclosure': 'chevron-down',
      'icon-snoozed': 'clock',
      'ic-timestamp-reminder': 'alarm-clock',
      'undo-icon@2x': 'undo-2',
      searchloupe: 'search',
      searchclear: 'x',
      'label-x': 'x',
      'account-switcher-dropdown': 'chevrons-up-down',
    },
  ),
  'thread-reminder-triggered': { shape: 'alarm-clock', size: 16, isFilled: true },
  'icon-draft-pencil': { shape: 'pencil', size: 14, colour: RED },
  'tagging-checkbox': { shape: 'checkbox', size: 14 },
  'tagging-checkmark': { shape: 'check', size: 14, stroke: 2, colour: '#ffffff' },
  'tagging-conflicted': { shape: 'minus', size: 14, stroke: 2, colour: '#ffffff' },

  // In a mailbox without mail
  ...drawn(
    { size: 56, stroke: 2.4 },
    {
      'ic-emptystate-inbox': 'inbox',
      'ic-emptystate-sent': 'send',
      'ic-emptystate-drafts': 'file-pen-line',
      'ic-emptystate-archive': 'archive',
      'ic-emptystate-trash': 'trash-2',
      'ic-emptystate-spam': 'octagon-alert',
      'ic-emptystate-important': 'bookmark',
      'ic-emptystate-snoozed': 'clock',
      'ic-emptystate-starred': 'star',
      'ic-emptystate-unread': 'mail',
      'ic-emptystate-search': 'search',
    },
  ),

  // Until when mail can be snoozed
  ...drawn(
    { size: 45, stroke: 2 },
    {
      'ic-snoozepopover-later': 'clock-3',
      'ic-snoozepopover-tonight': 'moon',
      'ic-snoozepopover-tomorrow': 'sunrise',
      'ic-snoozepopover-weekend': 'armchair',
      'ic-snoozepopover-week': 'calendar-arrow-up',
      'ic-snoozepopover-month': 'calendar-days',
    },
  ),

  // The conversation
  ...drawn(
    { size: 16 },
    {
      'message-actions-ellipsis': 'ellipsis',
      'message-disclosure-triangle': 'chevron-right',
      'message-disclosure-triangle-active': 'chevron-down',
      'reply-footer': 'reply',
      'reply-all-footer': 'reply-all',
      'ic-dropdown-reply': 'reply',
      'ic-dropdown-replyall': 'reply-all',
      'ic-dropdown-forward': 'forward',
      'ic-dropdown-whitespace': 'nothing',
      'ic-findinthread-previous': 'chevron-up',
      'ic-findinthread-next': 'chevron-down',
      'ic-findinthread-close': 'x',
      'ic-attachments-download-all': 'download',
      'ic-attachments-all-clippy': 'paperclip',
      'ic-refresh': 'refresh-cw',
      'icon-attachment-download': 'download',
      'image-download-button': 'download',
      'image-cancel-button': 'x',
      'remove-attachment': 'x',
      'attachment-quicklook': 'eye',
      print: 'printer',
      expand: 'unfold-vertical',
      collapse: 'fold-vertical',
      'thread-popout': 'picture-in-picture-2',
      'thread-popin': 'corner-down-left',
      'edit-icon': 'pencil',
      'icon-RSVP-calendar-mini': 'calendar',
    },
  ),
  'tiny-warning-sign': { shape: 'triangle-alert', size: 12, colour: AMBER },

  // Writing
  ...drawn(
    { size: 18 },
    {
      'icon-composer-send': 'send-horizontal',
      'icon-composer-trash': 'trash-2',
      'icon-composer-attachment': 'paperclip',
      'icon-composer-linktracking': 'mouse-pointer-click',
      'icon-composer-reminders': 'alarm-clock',
      'icon-composer-sendlater': 'clock',
      'composer-popout': 'picture-in-picture-2',
      'top-signature-dropdown': 'signature',
    },
  ),
  ...drawn(
    { size: 14 },
    {
      'icon-composer-dropdown': 'chevron-down',
      'composer-caret': 'chevron-down',
    },
  ),
  'composer-drop-to-attach': { shape: 'file-up', size: 48, stroke: 2 },

  // In the boxes of events
  ...drawn(
    { size: 12 },
    {
      'event-repeats': 'repeat',
      'event-meeting': 'video',
      'event-place': 'map-pin',
      'event-time': 'clock',
    },
  ),

  // The month to choose a day from
  ...drawn({ size: 14 }, { 'month-previous': 'chevron-left', 'month-next': 'chevron-right' }),
  ...drawn(
    { size: 16 },
    { 'ic-calendar-left-arrow': 'chevron-left', 'ic-calendar-right-arrow': 'chevron-right' },
  ),

  // The address book
  ...drawn(
    { size: 15 },
    {
      'contact-work': 'briefcase',
      'contact-email': 'mail',
      'contact-phone': 'phone',
      'contact-address': 'map-pin',
      'contact-birthday': 'cake',
      'contact-relations': 'users-round',
      'contact-url': 'link',
      'contact-notes': 'sticky-note',
      'contact-new': 'user-round-plus',
    },
  ),

  // Lists and tables in the settings
  ...drawn(
    { size: 16 },
    { 'icon-column-plus': 'plus', 'icon-column-minus': 'minus', 'icon-copytoclipboard': 'copy' },
  ),
  ...drawn({ size: 18 }, { 'account-mail': 'mail', 'account-warning': 'triangle-alert' }),
  'appearance-scale-small': { shape: 'a-large-small', size: 14 },
  'appearance-scale-big': { shape: 'a-large-small', size: 22 },
  'appearance-mode-list': { shape: 'panes-list', size: 48, stroke: 2 },
  'appearance-mode-split': { shape: 'panes-split', size: 48, stroke: 2 },
  'appearance-mode-splitVertical': { shape: 'panes-split-vertical', size: 48, stroke: 2 },

  // Activity
  'icon-activity-mailopen': { shape: 'mail-open', size: 16, colour: ACCENT },
  'icon-activity-linkopen': { shape: 'mouse-pointer-click', size: 16, colour: GREEN },
  'activity-drill-down-arrow': { shape: 'chevron-right', size: 16 },
  'activity-list-empty': { shape: 'activity', size: 64, stroke: 2.5 },
  'activity-loading-mask': { shape: 'empty-figures', size: 360, height: 120 },
  ...drawn(
    { size: 96, stroke: 5 },
    {
      'metric-background-read-receipts': 'mail-open',
      'metric-background-link-tracking': 'mouse-pointer-click',
      'metric-background-replies': 'reply',
    },
  ),

  // Drawn in their own colours, dark on light
  ...drawn({ size: 14, colour: DARK }, { 'modal-close': 'x', 'dropdown-chevron': 'chevron-down' }),

  // Banners
  'wendmoor-offline': { shape: 'wifi-off', size: 18, colour: AMBER },
  'wendmoor-error': { shape: 'circle-alert', size: 18, colour: RED },
  'wendmoor-upgrade': { shape: 'circle-arrow-up', size: 18, colour: ACCENT },
  'wendmoor-defaultclient': { shape: 'mail-check', size: 18, colour: ACCENT },

  // Account setup
  'setup-icon-provider-imap': { shape: 'mail', size: 26 },
  ...drawn({ size: 18 }, { 'onboarding-close': 'x', 'onboarding-back': 'chevron-left' }),

  // Attachments by the extension of their name
  ...drawn({ size: 28, colour: GREY }, { 'file-fallback': 'file', 'file-txt': 'file-text' }),
  ...drawn({ size: 28, colour: RED }, { 'file-pdf': 'file-text' }),
  ...drawn(
    { size: 28, colour: BLUE },
    { 'file-doc': 'file-text', 'file-docx': 'file-text', 'file-odt': 'file-text' },
  ),
  ...drawn(
    { size: 28, colour: GREEN },
    {
      'file-xls': 'file-spreadsheet',
      'file-xlsx': 'file-spreadsheet',
      'file-ods': 'file-spreadsheet',
      'file-csv': 'file-spreadsheet',
    },
  ),
  ...drawn(
    { size: 28, colour: AMBER },
    {
      'file-ppt': 'file-chart-pie',
      'file-pptx': 'file-chart-pie',
      'file-odp': 'file-chart-pie',
      'file-zip': 'file-archive',
      'file-gz': 'file-archive',
      'file-tar': 'file-archive',
      'file-7z': 'file-archive',
      'file-rar': 'file-archive',
    },
  ),
  ...drawn(
    { size: 28, colour: ACCENT },
    {
      'file-png': 'file-image',
      'file-jpg': 'file-image',
      'file-jpeg': 'file-image',
      'file-gif': 'file-image',
      'file-webp': 'file-image',
      'file-heic': 'file-image',
      'file-svg': 'file-image',
      'file-mp3': 'file-music',
      'file-wav': 'file-music',
      'file-m4a': 'file-music',
      'file-mp4': 'file-play',
      'file-mov': 'file-play',
      'file-avi': 'file-play',
      'file-ics': 'calendar',
      'file-vcf': 'contact-round',
      'file-eml': 'mail',
      'file-html': 'file-code',
      'file-json': 'file-braces',
      'file-xml': 'file-code',
    },
  ),

  // Named by style sheets only
  ...drawn(
    { size: 16 },
    {
      check: 'check',
      'window-close': 'x',
      'window-minimize': 'minus',
      'window-maximize': 'plus',
      'window-fullscreen': 'maximize-2',
    },
  ),
  'select-chevrons': { shape: 'chevrons-up-down', size: 14, colour: GREY },
  'popover-pointer': { shape: 'pointer', size: 45, height: 20 },

  // The groups of the emoji picker
  ...drawn(
    { size: 16 },
    {
      'icon-emojipicker-people': 'smile',
      'icon-emojipicker-nature': 'leaf',
      'icon-emojipicker-food-and-drink': 'apple',
      'icon-emojipicker-activity': 'volleyball',
      'icon-emojipicker-travel-and-places': 'car',
      'icon-emojipicker-objects': 'lightbulb',
      'icon-emojipicker-symbols': 'heart',
      'icon-emojipicker-flags': 'flag',
    },
  ),

  // The editor's toolbar, which names them by class
  ...drawn(
    { size: 16 },
    {
      'fa-bold': 'bold',
      'fa-italic': 'italic',
      'fa-underline': 'underline',
      'fa-strikethrough': 'strikethrough',
      'fa-text-height': 'a-large-small',
      'fa-quote-left': 'text-quote',
      'fa-sticky-note-o': 'code',
      'fa-list': 'list',
      'fa-list-ol': 'list-ordered',
      'fa-list-ol-from-right': 'list-ordered-from-right',
      'fa-list-ul': 'list',
      'fa-link': 'link',
      'fa-tag': 'tag',
      'fa-smile-o': 'smile',
    },
  ),
};

/** They turn by themselves, and are asked for as moving pictures. */
export const spinners = {
  'inline-loading-spinner': { size: 20, colour: GREY },
  'sending-spinner': { size: 18, colour: GREY },
  spinner: { size: 24, colour: GREY },
};
