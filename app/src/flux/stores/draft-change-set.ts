import { Emitter } from '../../utils/emitter';
import type { Message } from '../models/message';

/** New values of a draft's members. "metadata.<plug-in id>" sets what that plug-in keeps on it. */
export type DraftChanges = Partial<Message> & {
  readonly bodyEditorState?: unknown;
  readonly [metadataKey: `metadata.${string}`]: object | null;
};

export interface DraftChangeCallbacks {
  /** Shows the changes. */
  onAddChanges(changes: DraftChanges): void;
  /** Saves the draft as it is now. Resolves when it is saved. */
  onCommit(): Promise<void>;
}

export const METADATA_PREFIX = 'metadata.';

/** Saving waits for a pause. */
const IDLE_MS = 10_000;
/** Within this the pause is not measured anew: it would be at every key. */
const SLUSH_MS = 2000;
/** Whoever never pauses is saved too: little more than this is lost when the window dies. */
const LONGEST_UNSAVED_MS = 15_000;

/** What the person has changed in a draft since it was last saved. Only one save runs at a time. */
export class DraftChangeSet extends Emitter {
  /** Names of members that are not saved. */
  private dirty = new Set<string>();
  /** Names of those that are being saved. */
  private saving: ReadonlySet<string> = new Set();
  private firstUnsavedAt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private timerStartedAt = 0;
  private running: Promise<unknown> | null = null;

  constructor(private readonly callbacks: DraftChangeCallbacks) {
    super();
  }

  /** @param skipSaving shows the changes without making them the person's own */
  add(changes: DraftChanges, { skipSaving = false }: { readonly skipSaving?: boolean } = {}): void {
    if (skipSaving) {
      this.callbacks.onAddChanges(changes);
      return;
    }
    const touched: DraftChanges = { ...changes, pristine: false };
    const names = Object.keys(touched);
    // Two forms of the same text.
    if (names.includes('body')) names.push('bodyEditorState');
    else if (names.includes('bodyEditorState')) names.push('body');
    this.note(names);
    this.callbacks.onAddChanges(touched);
  }

  /** Other than the person's own changes, this leaves an untouched draft untouched. */
  addPluginMetadata(pluginId: string, value: object | null): void {
    this.note(['pluginMetadata']);
    this.callbacks.onAddChanges({ [`${METADATA_PREFIX}${pluginId}`]: value });
  }

  isDirty(): boolean {
    return this.dirty.size > 0;
  }

  dirtyFields(): string[] {
    return [...this.dirty];
  }

  /** Whether the member's value here is newer than any that was saved, as far as is known. */
  isUnsaved(name: string): boolean {
    return this.dirty.has(name) || this.saving.has(name);
  }

  isSaving(): boolean {
    return this.running !== null;
  }

  /** Resolves when everything that was changed before the call is saved. */
  async commit(): Promise<void> {
    // Others may have waited for the same save, and have begun the next one.
    while (this.running) await this.running.catch(() => {});
    if (this.isDirty()) await this.save();
  }

  /**
   * For the end of the window, which does not wait long for a save that is under way. What has come
   * since then is handed over beside it.
   */
  async commitBeforeEnd(): Promise<void> {
    await (this.isDirty() ? this.save() : this.running);
  }

  private async save(): Promise<void> {
    this.clearDelayedCommit();
    this.saving = new Set([...this.saving, ...this.dirty]);
    this.dirty = new Set();
    const running = Promise.all([this.running, this.callbacks.onCommit()]);
    this.running = running;
    try {
      await running;
    } catch (error) {
      this.dirty = new Set([...this.saving, ...this.dirty]);
      // After the usual pause, whether the person goes on writing or not.
      this.firstUnsavedAt = Date.now() + IDLE_MS - LONGEST_UNSAVED_MS;
      this.debounceCommit();
      throw error;
    } finally {
      if (this.running === running) {
        this.saving = new Set();
        this.running = null;
      }
    }
  }

  clearDelayedCommit(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  debounceCommit(): void {
    const now = Date.now();
    if (this.timer !== undefined && now - this.timerStartedAt < SLUSH_MS) return;
    this.clearDelayedCommit();
    this.timerStartedAt = now;
    const longest = this.firstUnsavedAt + LONGEST_UNSAVED_MS - now;
    this.timer = setTimeout(
      () => {
        this.timer = undefined;
        this.commit().catch(error => AppEnv.reportError(error));
      },
      Math.max(0, Math.min(IDLE_MS, longest)),
    );
  }

  /** Counts members as changed that have their new value already. */
  note(names: readonly string[]): void {
    if (!this.isDirty()) this.firstUnsavedAt = Date.now();
    for (const name of names) this.dirty.add(name);
    this.debounceCommit();
  }
}
