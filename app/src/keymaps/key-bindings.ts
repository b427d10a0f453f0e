import Mousetrap from 'mousetrap';
import { flushSync } from 'react-dom';
import { ipcBridge } from '../platform/ipc';
import { isLeftToTarget } from './left-to-target';

/** Commands with their keystrokes, such as "mod+shift+z" or "g i", each in the order of its files. */
export type KeystrokesByCommand = Readonly<Record<string, readonly string[]>>;

/** Hears keystrokes in this window and dispatches the commands that they stand for. */
export class KeyBindings {
  /** While it is set no keystroke does anything. */
  isSuspended = false;
  private commandsByKeystroke = new Map<string, readonly string[]>();
  private readonly bound = new Set<string>();
  private readonly listener = new Mousetrap();
  /** The key press that we have taken ourselves. */
  private taken: Event | null = null;

  constructor() {
    this.listener.stopCallback = (event, target, step) => {
      if (this.isSuspended) return true;
      // Another keystroke may denote the same keys, and has commands of its own.
      if (event.isPropagationStopped() && event !== this.taken) return true;
      return isLeftToTarget(target, step);
    };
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
  }

  bind(keystroke: string): void {
    if (this.bound.has(keystroke)) return;
    this.bound.add(keystroke);
    this.listener.bind(keystroke, event => {
      this.taken = event;
      for (const command of this.commandsByKeystroke.get(keystroke) ?? []) dispatch(command);
      return false;
    });
  }
}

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
