/*
 * Keeps a window's table of keystrokes by command, and answers questions about it and about the
 * Alt key. A subclass works out the table and passes it to `use`. That stores and binds it before
 * it tells the listeners, so whoever asks again on hearing of it gets the new keys.
 */
import { announcement } from '../flux/announcement';
import { Disposable } from '../utils/disposable';
import { ALT_KEY_STATE_CHANGE, AltKey } from './alt-key';
import { KeyBindings, type KeystrokesByCommand } from './key-bindings';

/** What the interface asks of a window's keymaps, wherever these come from. */
export class CommandKeys {
  readonly EVENT_ALT_KEY_STATE_CHANGE = ALT_KEY_STATE_CHANGE;
  protected readonly keys = new KeyBindings();
  private readonly altKey = new AltKey();
  private bindings: KeystrokesByCommand = {};
  private readonly didReload = announcement<[]>();

  constructor() {
    this.altKey.follow();
  }

  ensureKeystrokesRegistered(keystroke: string): void {
    this.keys.bind(keystroke);
  }

  getBindingsForAllCommands(): KeystrokesByCommand {
    return this.bindings;
  }

  getBindingsForCommand(command: string): readonly string[] {
    return this.bindings[command] ?? [];
  }

  onDidReloadKeymap(callback: () => void): Disposable {
    return new Disposable(this.didReload.listen(callback));
  }

  getIsAltKeyDown(): boolean {
    return this.altKey.isDown;
  }

  /**
   * Goes the same way as the window's own events: a held Alt is forgotten after three seconds
   * here, too.
   */
  onUpsertModifierState(isDown: boolean): void {
    this.altKey.note(isDown);
  }

  protected use(bindings: KeystrokesByCommand): void {
    this.bindings = bindings;
    this.keys.use(bindings);
    this.didReload();
  }
}
