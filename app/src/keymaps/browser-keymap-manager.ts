/*
 * Merges the keymaps that come with the program into one table of keystrokes by command, and takes
 * out what a web page cannot do or the browser keeps for itself. The rest goes to `use` of the
 * base class, which binds the keys and tells the listeners. There are no bindings before
 * loadKeymaps was called; from then on a change of the template setting makes the whole table
 * anew.
 */
import browserKeymap from '../../keymaps/base-browser.json';
import baseKeymap from '../../keymaps/base.json';
import appleMailTemplate from '../../keymaps/templates/Apple Mail.json';
import gmailTemplate from '../../keymaps/templates/Gmail.json';
import outlookTemplate from '../../keymaps/templates/Outlook.json';
import { builtInPackages } from '../packages/built-in-packages';
import { Disposable } from '../utils/disposable';
import { CommandKeys } from './command-keys';
import type { KeystrokesByCommand } from './key-bindings';
import { bindingsOf } from './keymap-file';
import { mergedBindings } from './merged-bindings';

const TEMPLATES: Readonly<Record<string, object>> = {
  Gmail: gmailTemplate,
  'Apple Mail': appleMailTemplate,
  Outlook: outlookTemplate,
};

/** They concern windows and engines, which a web page doesn't have. */
const DESKTOP_COMMANDS = [
  'application:quit',
  'application:show-main-window',
  'window:close',
  'window:sync-mail-now',
  'core:copy-mailbox-link',
];

/** The browser acts on them itself, before or instead of us. */
const KEYS_OF_BROWSER = [
  ...'mod+r mod+shift+r f5 mod+f5 shift+f5 mod+l'.split(' '),
  ...'mod+t mod+shift+t mod+n mod+shift+n mod+w'.split(' '),
  ...Array.from('123456789', digit => `mod+${digit}`),
];

/** Binds keystrokes to commands in the browser build, where all keymaps are part of the program. */
export class BrowserKeymapManager extends CommandKeys {
  private templateObservation: Disposable | null = null;

  loadKeymaps(): void {
    this.templateObservation?.dispose();
    this.templateObservation = null;
    // Comes before the subscription, so that there are bindings even when that throws.
    this.keymapCacheInvalidated();
    try {
      this.templateObservation = AppEnv.config.onDidChange('core.keymapTemplate', () =>
        this.keymapCacheInvalidated(),
      );
    } catch {
      // Then the template of the start stays.
    }
  }

  keymapCacheInvalidated(): void {
    const files = [
      baseKeymap,
      browserKeymap,
      packageKeymap('main-calendar', 'calendar.json'),
      packageKeymap('composer', 'composer.json'),
      TEMPLATES[chosenTemplate()],
    ];
    this.use(withoutBrowserKeys(mergedBindings(files.map(bindingsOf))));
  }

  getTemplateNames(): string[] {
    return Object.keys(TEMPLATES);
  }

  /** There are no files to add. */
  add(): Disposable {
    return new Disposable(null);
  }

  getUserKeymapPath(): string {
    return '';
  }

  suspendAllKeymaps(): void {
    // The keys stay bound and the table stays as it is; a change of template meanwhile does not
    // lift this.
    this.keys.isSuspended = true;
  }

  resumeAllKeymaps(): void {
    this.keys.isSuspended = false;
  }
}

function chosenTemplate(): string {
  try {
    const chosen = AppEnv.config.get('core.keymapTemplate');
    // An unknown name means Gmail. Object.hasOwn also turns down what every object inherits, such
    // as "constructor".
    return Object.hasOwn(TEMPLATES, chosen) ? chosen : 'Gmail';
  } catch {
    return 'Gmail';
  }
}

/**
 * Without the package or the file this is undefined, which bindingsOf turns into no bindings.
 */
function packageKeymap(folderName: string, fileName: string): unknown {
  const text = builtInPackages.find(each => each.folderName === folderName)?.keymaps[fileName];
  return text && JSON.parse(text);
}

/**
 * Works keystroke by keystroke: of "mod+n" and "c" only "c" remains. A command that has none left
 * is dropped, and getBindingsForCommand then answers with an empty list.
 */
function withoutBrowserKeys(bindings: KeystrokesByCommand): KeystrokesByCommand {
  const remaining = Object.entries(bindings)
    .filter(([command]) => !DESKTOP_COMMANDS.includes(command))
    .map(([command, all]) => [command, all.filter(key => !KEYS_OF_BROWSER.includes(key))] as const)
    .filter(([, keystrokes]) => keystrokes.length > 0);
  return Object.fromEntries(remaining);
}
