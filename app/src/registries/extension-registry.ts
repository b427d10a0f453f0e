import type { AccountSidebarExtension } from '../extensions/account-sidebar-extension';
import type { ComposerExtension } from '../extensions/composer-extension';
import type { MessageViewExtension } from '../extensions/message-view-extension';
import type { ThreadListExtension } from '../extensions/thread-list-extension';
import { QuenbyStore } from '../global/quenby-store';
import { debounced } from '../utils/debounce';

/** The hooks that an extension of a kind can have; the core calls those that are there. */
export type Extension<Hooks> = Partial<Hooks> & { readonly name: string };

interface Entry<Hooks> {
  readonly extension: Extension<Hooks>;
  readonly priority: number;
}

/** Packages register one after the other, and each notice lets listeners work everything out anew. */
const TRIGGER_AFTER_MS = 1;

/** The extensions of one kind: objects, or classes with static hooks. */
export class Registry<Hooks = object> extends QuenbyStore {
  private entries: readonly Entry<Hooks>[] = [];
  private readonly triggerSoon = debounced(TRIGGER_AFTER_MS, () => this.trigger());

  constructor(readonly name: string) {
    super();
  }

  /** The highest priority comes first; equal ones keep the order of their registration. */
  register(extension: Extension<Hooks>, { priority = 0 }: { priority?: number } = {}): this {
    this.validate(extension, 'register');
    if (this.entries.some(entry => entry.extension.name === extension.name)) {
      throw new Error(
        `ExtensionRegistry.${this.name}.register requires each extension to have a unique name.`,
      );
    }
    this.entries = [...this.entries, { extension, priority }].sort(
      (one, other) => other.priority - one.priority,
    );
    this.triggerSoon();
    return this;
  }

  unregister(extension: Extension<Hooks>): void {
    this.validate(extension, 'unregister');
    this.entries = this.entries.filter(entry => entry.extension !== extension);
    this.triggerSoon();
  }

  extensions(): Extension<Hooks>[] {
    return this.entries.map(entry => entry.extension);
  }

  clear(): void {
    this.entries = [];
  }

  private validate(extension: unknown, operation: string) {
    const caller = `ExtensionRegistry.${this.name}.${operation}`;
    const isObject = typeof extension === 'function' || typeof extension === 'object';
    if (!extension || !isObject || Array.isArray(extension)) {
      throw new Error(
        `${caller} requires a valid extension object that implements one of the functions defined by ${this.name}Extension`,
      );
    }
    if (!(extension as { name?: unknown }).name) {
      throw new Error(`${caller} requires a \`name\` property defined on the extension object`);
    }
  }
}

export const Composer = new Registry<typeof ComposerExtension>('Composer');
export const MessageView = new Registry<typeof MessageViewExtension>('MessageView');
export const ThreadList = new Registry<typeof ThreadListExtension>('ThreadList');
export const AccountSidebar = new Registry<typeof AccountSidebarExtension>('AccountSidebar');
