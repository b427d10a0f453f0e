/*
 * Builds one tree of schema nodes that gives the settings their type, default and permitted
 * values, along with titles, notes and platforms for display. configSchema puts the tree together
 * on its first call and keeps it; the larger sections come from functions of their own, and the
 * small helpers at the end make the nodes. Titles are translated and platform checks made during
 * that first call, so what they return then stays in the tree. Config takes the tree through
 * setSchema, which reads the defaults out of it and checks stored values against it.
 */
import { getCurrentLocale, localized } from '../intl';
import { isBrowser, isLinux } from '../platform/current-platform';
import { countsTo24Hours, systemLanguage } from '../platform/system-language';
import type { SchemaNode } from './schema-node';
import { GRAMMAR_LANGUAGES, SPELLING_LANGUAGES } from './writing-languages';

/**
 * Node's names for macOS, Windows and Linux. The spellcheck language has a shorter list of its
 * own, without 'darwin'.
 */
const DESKTOP = ['darwin', 'win32', 'linux'];

/**
 * One object for all callers. Config.setSchema without a key path assigns the tree's `properties`
 * to its own root node, so schemas added later would land in this tree as well; a caller that must
 * not share it passes a clone.
 */
let schema: SchemaNode | undefined;

/**
 * Every setting of the client itself, with what the preferences show for it. Built when first asked
 * for: the interface's language must be known by then.
 */
export function configSchema(): SchemaNode {
  // The right side runs only while `schema` is undefined. A later change of language leaves the
  // titles as they were first translated.
  schema ??= group({
    env: oneOf('production', ['development', 'staging', 'production']),
    /** The address of the hosted service, for those who run their own. */
    service: { type: 'string', default: '' },
    plugins: group({
      'link-tracking': group({ defaultOn: flag(false) }),
      'open-tracking': group({ defaultOn: flag(false) }),
    }),
    core: group({
      intl: group({
        // In English for everybody: the way out for whoever cannot read the language chosen.
        language: { type: 'string', default: '', title: 'Interface Langauge' },
      }),
      sync: group({
        verboseUntil: {
          type: 'number',
          default: 0,
          title: localized('Enable verbose IMAP / SMTP logging'),
        },
      }),
      appearance: group({ useSystemAccent: flag(false, localized('Use system accent color')) }),
      workspace: workspace(),
      disabledPackages: textList([]),
      themes: textList(['ui-light']),
      keymapTemplate: { type: 'string', default: 'Gmail' },
      attachments: {
        ...group({
          openFolderAfterDownload: flag(
            false,
            localized('Open containing folder after downloading attachment'),
          ),
        }),
        platforms: DESKTOP,
      },
      reading: reading(),
      composing: composing(),
      sending: sending(),
      contacts: group({ findInMailDisabled: textList([]) }),
      notifications: notifications(),
    }),
  });
  return schema;
}

/**
 * Spreading a flag into a larger node keeps its type, default and title and adds to them. Where
 * the platform check gives false, the spread adds nothing, so the tray setting has no `note` key
 * at all outside Linux. The clock's default is worked out from the system language, not the
 * interface language: en-US gives false, de-DE gives true.
 */
function workspace(): SchemaNode {
  return group({
    mode: oneOf('list', ['split', 'list', 'splitVertical']),
    systemTray: {
      ...flag(true, localized('Show icon in menu bar / system tray')),
      ...(isLinux() && {
        note: localized('On Linux you need to restart Quenby for the tray icon to disappear.'),
      }),
    },
    trayIconStyle: oneOf('blue', ['blue', 'red', 'none']),
    traySystemTheme: oneOf('automatic', ['automatic', 'light', 'dark']),
    showImportant: {
      ...flag(true, localized('Show Gmail-style important markers (Gmail Only)')),
      platforms: DESKTOP,
    },
    showUnreadForAllCategories: flag(
      false,
      localized('Show unread counts for all folders / labels'),
    ),
    unifiedInbox: flag(true, localized('Combine all mailboxes into one unified inbox')),
    unifiedAccountIds: textList([]),
    use24HourClock: flag(countsTo24Hours(systemLanguage), localized('Use 24-hour clock')),
    menubarStyle: oneOf('hamburger', ['default', 'autohide', 'hamburger']),
    interfaceZoom: {
      type: 'number',
      default: 1,
      title: localized('Override standard interface scaling'),
      advanced: true,
    },
  });
}

/**
 * The delay is in milliseconds, as its labels show: 500 reads as 0.5 seconds and 2000 as 2. The
 * values 0 and -1 are no waiting times but stand for "Instantly" and "Manually", so code that uses
 * the delay must handle -1 before it starts a timer. The half second is formatted for the current
 * locale, since German, for one, writes 0,5; the whole number 2 needs no such care.
 */
function reading(): SchemaNode {
  return group({
    markAsReadDelay: {
      type: 'integer',
      default: 500,
      title: localized('When reading messages, mark as read'),
      ...options([
        [0, localized('Instantly')],
        [500, localized('After %@ Seconds', (0.5).toLocaleString(getCurrentLocale() ?? 'en'))],
        [2000, localized('After %@ Seconds', 2)],
        [-1, localized('Manually')],
      ]),
    },
    autoloadImages: flag(false, localized('Automatically load images in viewed messages')),
    detailedHeaders: flag(false, localized('Show full message headers by default')),
    detailedNames: flag(false, localized('Show first and last names of all recipients')),
    restrictMaxWidth: flag(false, localized('Restrict width of messages to maximize readability')),
    backspaceDelete: flag(false, localized('Move to trash (not archive) on swipe / backspace')),
    swipeDisabled: flag(false, localized('Disable swipe gestures on the thread list')),
    descendingOrderMessageList: flag(
      false,
      localized('Display conversations in descending chronological order'),
    ),
    emailRenderMode: {
      type: 'string',
      default: 'theme',
      title: localized('Email body appearance'),
      ...options([
        ['theme', localized('Match app theme')],
        ['light', localized('Light email mode')],
        ['dark', localized('Dark email mode')],
      ]),
    },
  });
}

/**
 * The grammar list gets 'auto' put in front because that is its default, and a default has to be
 * among the permitted values. The spelling list is used as it stands, so its default must already
 * be in SPELLING_LANGUAGES.
 */
function composing(): SchemaNode {
  return group({
    html: {
      ...flag(true, localized('Enable rich text and advanced editor features')),
      note: localized(
        'Many features are unavailable in plain-text mode. To create a single plain-text draft, hold Alt or Option while clicking Compose or Reply.',
      ),
    },
    spellcheck: flag(true, localized('Check messages for spelling')),
    readReceipts: {
      ...flag(false, localized('Enable read receipts')),
      note: localized(
        'Adds a button to the composer that shows when recipients open a message. Results are estimates: some mail apps load images automatically, others block them.',
      ),
    },
    linkTracking: {
      ...flag(false, localized('Enable link tracking')),
      note: localized(
        'Adds a button to the composer that shows when recipients click links. Results are estimates: some mail security services open links before people do.',
      ),
    },
    grammarCheck: flag(false, localized('Check messages for grammar')),
    grammarCheckLanguage: {
      type: 'string',
      default: 'auto',
      title: localized('Grammar check language'),
      ...options([['auto', localized('Detect automatically')], ...GRAMMAR_LANGUAGES]),
    },
    spellcheckDefaultLanguage: {
      type: 'string',
      default: '',
      title: localized('Spellcheck language'),
      platforms: ['win32', 'linux'],
      ...options(SPELLING_LANGUAGES),
    },
  });
}

/**
 * The undo time is in milliseconds while its labels count seconds: 15000 is shown as 15. Zero
 * switches undo off, so it is a valid choice and must not be taken for a missing value. The word
 * for seconds is translated once and shared by the four labels.
 */
function sending(): SchemaNode {
  const seconds = localized('seconds');
  return group({
    sounds: flag(true, localized('Message Sent Sound')),
    defaultSendType: {
      type: 'string',
      default: 'send',
      title: localized('Default send behavior'),
      ...options([
        ['send', localized('Send')],
        ['send-and-archive', localized('Send and Archive')],
      ]),
    },
    defaultReplyType: {
      type: 'string',
      default: 'reply-all',
      title: localized('Default reply behavior'),
      ...options([
        ['reply', localized('Reply')],
        ['reply-all', localized('Reply All')],
      ]),
    },
    undoSend: {
      type: 'number',
      default: 5000,
      title: localized('After sending, enable undo for'),
      ...options([
        [5000, `5 ${seconds}`],
        [15000, `15 ${seconds}`],
        [30000, `30 ${seconds}`],
        [60000, `60 ${seconds}`],
        [0, localized('Disable')],
      ]),
    },
  });
}

/**
 * The sound's note is there only in the browser, by the same conditional spread as in workspace().
 */
function notifications(): SchemaNode {
  return group({
    enabled: flag(true, localized('Show notifications for new unread messages')),
    enabledForRepeatedTrackingEvents: flag(
      true,
      localized('Show notifications for repeated opens / clicks'),
    ),
    sounds: {
      ...flag(true, localized('Play sound when receiving new mail')),
      ...(isBrowser() && { note: localized('Plays while Quenby is open in a browser tab.') }),
    },
    unsnoozeToTop: flag(
      true,
      localized('Resurface messages to the top of the inbox when unsnoozing'),
    ),
    countBadge: {
      type: 'string',
      default: 'unread',
      title: localized('Show badge on the app icon'),
      ...options([
        ['hide', localized('Hide Badge')],
        ['unread', localized('Show Unread Count')],
        ['total', localized('Show Total Count')],
      ]),
    },
    countBadgeAllAccounts: flag(
      false,
      localized('Count unread messages in all accounts, not just the selected folder'),
    ),
  });
}

/**
 * A group has no default of its own; defaults sit on the settings inside it. A spread can add keys
 * beside `properties`, as attachments does with `platforms`.
 */
function group(properties: Record<string, SchemaNode>): SchemaNode {
  return { type: 'object', properties };
}

/**
 * Without a title the key is left out altogether: flag(false) gives { type: 'boolean', default:
 * false }.
 */
function flag(isOn: boolean, title?: string): SchemaNode {
  return { type: 'boolean', default: isOn, ...(title && { title }) };
}

/** For settings that no list of options is shown for. */
function oneOf(initial: string, values: readonly string[]): SchemaNode {
  // `initial` must be one of `values`: Config checks defaults as it does other values, and logs
  // one that fails instead of using it.
  return { type: 'string', default: initial, enum: values };
}

/**
 * The enforcers check the elements one by one: storing ['a', 5, 'b'] in such a list keeps ['a',
 * 'b'].
 */
function textList(initial: readonly string[]): SchemaNode {
  return { type: 'array', default: initial, items: { type: 'string' } };
}

/**
 * Splits the pairs into two arrays with matching indexes: [['reply', 'Reply'], ['reply-all',
 * 'Reply All']] becomes enum ['reply', 'reply-all'] and enumLabels ['Reply', 'Reply All']. The
 * result is only part of a node, to be spread into one that has the type and default. The order
 * given here is the order of both arrays.
 */
function options(all: readonly (readonly [value: string | number, label: string])[]) {
  return { enum: all.map(([value]) => value), enumLabels: all.map(([, label]) => label) };
}
