import { announcement } from '../flux/announcement';
import { Disposable } from '../utils/disposable';

/** A command reaches its handlers as an event that is named like it. */
export type CommandHandler = (event: CustomEvent) => unknown;
export type CommandHandlers = Readonly<Record<string, CommandHandler>>;

/** Views come and go with dozens of commands, and each change makes the menu anew. */
const PUBLISH_AFTER_MS = 100;

/**
 * Binds commands, such as "core:undo", to elements of the window. A command goes to the element with
 * the focus and from there outwards, so the view that the person works in has the first word.
 */
export class CommandRegistry {
  /** Handlers by command; those of a view that has gone for good stay at 0. */
  private readonly counts = new Map<string, number>();
  private readonly changes = new Map<string, number>();
  private isPublishing = false;
  private readonly didChange = announcement<[]>();

  add(target: EventTarget, commandName: string, handler: CommandHandler): Disposable;
  add(target: EventTarget, handlers: CommandHandlers): Disposable;
  add(
    target: EventTarget,
    command: string | CommandHandlers,
    handler?: CommandHandler,
  ): Disposable {
    if (typeof command === 'object') {
      const all = Object.entries(command).map(([name, each]) => this.add(target, name, each));
      return new Disposable(() => all.forEach(disposable => disposable.dispose()));
    }
    if (typeof handler !== 'function') {
      throw new Error("Can't register a command with non-function callback.");
    }
    if (typeof target === 'string') {
      throw new Error(
        'Commands can no longer be registered to CSS selectors. Consider using KeyCommandsRegion instead.',
      );
    }
    // A function of its own: the same one twice would count as one for the element.
    const listener = (event: Event) => void handler(event as CustomEvent);
    target.addEventListener(command, listener);
    this.count(command, 1);
    return new Disposable(() => {
      target.removeEventListener(command, listener);
      this.count(command, -1);
    });
  }

  /** The argument is the event's `detail`. Handlers have run when this returns. */
  dispatch(commandName: string, detail?: unknown): boolean {
    const event = new CustomEvent(commandName, { bubbles: true, cancelable: false, detail });
    return (document.activeElement ?? document.body).dispatchEvent(event);
  }

  listenerCountForCommand(commandName: string): number {
    return (this.counts.get(commandName) ?? 0) + (this.changes.get(commandName) ?? 0);
  }

  onRegistedCommandsChanged(callback: () => void): Disposable {
    return new Disposable(this.didChange.listen(callback));
  }

  private count(command: string, change: 1 | -1) {
    this.changes.set(command, (this.changes.get(command) ?? 0) + change);
    if (this.isPublishing) return;
    this.isPublishing = true;
    setTimeout(() => this.publish(), PUBLISH_AFTER_MS);
  }

  private publish() {
    this.isPublishing = false;
    const changes = [...this.changes].filter(([, change]) => change !== 0);
    this.changes.clear();
    for (const [command, change] of changes) {
      this.counts.set(command, (this.counts.get(command) ?? 0) + change);
    }
    if (changes.length > 0) this.didChange();
  }
}
