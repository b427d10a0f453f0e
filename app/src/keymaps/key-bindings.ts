import Mousetrap from 'mousetrap';
import { flushSync } from 'react-dom';
import { isBrowser } from '../platform/current-platform';
import { ipcBridge } from '../platform/ipc';
import { latinCharacter } from './latin-character';
import { isLeftToTarget, liesOverMail } from './left-to-target';
import { physicalKeys } from './physical-keys';

/** Commands with their keystrokes, such as "mod+shift+z" or "g i", each in the order of its files. */
export type KeystrokesByCommand = Readonly<Record<string, readonly string[]>>;

/** What one does with a text that one is writing. */
const FOR_WRITING = /^(contenteditable:|core:paste-and-match-style$)/;
/** What takes a conversation out of sight, with the answer that one is writing there. */
const TAKES_MAIL_AWAY = /^core:(archive|delete|snooze|report|remove|gmail-remove)/;
/** What a held key goes on with. It would star a mail and take that back, or take one after the other away. */
const GOES_ON = /^(?!core:remove).*(\b(next|previous|up|down|left|right)\b|(dent|undo|redo)$)/;

/** Hears keystrokes in this window and dispatches the commands that they stand for. */
export class KeyBindings {
  /** While it is set no keystroke does anything. */
  isSuspended = false;
  private commandsByKeystroke = new Map<string, readonly string[]>();
  private keysForWriting: ReadonlySet<string> = new Set();
  private keysForSelectingText: ReadonlySet<string> = new Set();
  private readonly bound = new Set<string>();
  private readonly listener = new Mousetrap();
  /** The key press that we have taken ourselves. */
  private taken: Event | null = null;
  /** The keys that were pressed in this window, without those of which a command has come the last time. */
  private readonly typedKeys = new Set<string>();

  constructor() {
    this.listener.stopCallback = (event, target, step) => {
      if (this.isSuspended) return true;
      // Another keystroke may denote the same keys, and has commands of its own.
      if (event.isPropagationStopped() && event !== this.taken) return true;
      return !this.isHeldCommand(event) && isLeftToTarget(target, step);
    };
    const handleKey = this.listener.handleKey.bind(this.listener);
    this.listener.handleKey = (character, modifiers, event) => {
      if (event.type === 'keydown' && !event.repeat) this.typedKeys.add(event.code);
      handleKey(latinCharacter(character, event), modifiers, event);
    };
  }

  /** It may have opened a letter by now, also in a window of its own, and would be typed there. */
  private isHeldCommand({ repeat, code }: KeyboardEvent): boolean {
    return repeat && !this.typedKeys.has(code);
  }

  /** Commands without a keystroke keep theirs bound: it then does nothing, and types nothing. */
  use(keystrokes: KeystrokesByCommand): void {
    const commands = new Map<string, string[]>();
    for (const [command, strokes] of Object.entries(keystrokes)) {
      for (const keystroke of new Set(strokes)) {
        if (!commands.has(keystroke)) commands.set(keystroke, []);
        commands.get(keystroke)!.push(command);
        this.bind(keystroke);
      }
    }
    this.commandsByKeystroke = commands;
    const keysOf = (wanted: RegExp) =>
      new Set(
        [...commands]
          .filter(([, all]) => all.some(command => wanted.test(command)))
          .map(([keystroke]) => physicalKeys(keystroke)),
      );
    this.keysForWriting = keysOf(FOR_WRITING);
    this.keysForSelectingText = keysOf(/^core:select-all$/);
  }

  bind(keystroke: string): void {
    if (this.bound.has(keystroke)) return;
    this.bound.add(keystroke);
    this.listener.bind(keystroke, event => {
      if (isBrowser() && !this.isHeard(keystroke)) return true;
      this.taken = event;
      this.typedKeys.delete(event.code);
      for (const command of this.commandsOf(keystroke, event)) dispatch(command);
      return false;
    });
  }

  /** Otherwise a browser has a use for the key, such as printing the calendar. */
  private isHeard(keystroke: string): boolean {
    const commands = this.commandsByKeystroke.get(keystroke) ?? [];
    return commands.length === 0 || commands.some(isHeard);
  }

  private commandsOf(keystroke: string, event: KeyboardEvent): readonly string[] {
    const all = this.commandsByKeystroke.get(keystroke) ?? [];
    const commands = event.repeat ? all.filter(command => GOES_ON.test(command)) : all;
    const target = event.target as Element;
    if (target.closest('.composer-outer-wrap')) return this.forDraft(keystroke, commands, target);
    // Whoever copies the text of a message means no other mail.
    if (target.tagName === 'IFRAME' && this.keysForSelectingText.has(physicalKeys(keystroke))) {
      return commands.filter(command => command !== 'multiselect-list:select-all');
    }
    if (!liesOverMail(target)) return commands;
    return commands.filter(command => !TAKES_MAIL_AWAY.test(command));
  }

  /** Who underlines a word with Ctrl+U must not mark the conversation as unread with it. */
  private forDraft(keystroke: string, commands: readonly string[], target: Element) {
    if (!this.keysForWriting.has(physicalKeys(keystroke))) {
      return commands.filter(command => !TAKES_MAIL_AWAY.test(command));
    }
    // Beside the text there is nothing to format, and the same keys may lead to one of the fields.
    const isInText = target.closest('[data-slate-editor]') !== null;
    return commands.filter(
      command => FOR_WRITING.test(command) || (!isInText && command.startsWith('composer:')),
    );
  }
}

/**
 * What formats a text does nothing in a plain one, where nobody wants to see the page's source either. And an answer
 * may be sent before its composer is there to hear of it.
 */
const isHeard = (command: string) =>
  /^(application|composer|contenteditable):/.test(command) ||
  AppEnv.commands.listenerCountForCommand(command) > 0;

function dispatch(command: string) {
  // The next key may be for what a command opens in this window. The main process would answer after it.
  const isAnsweredHere = AppEnv.commands.listenerCountForCommand(command) > 0;
  if (command.startsWith('application:') && !isAnsweredHere) {
    ipcBridge.send('command', command);
    return;
  }
  // Buttons whose shortcut comes next must know by then what this key has opened or selected.
  flushSync(() => AppEnv.commands.dispatch(command));
}
