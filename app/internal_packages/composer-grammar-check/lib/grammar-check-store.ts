import { QuenbyStore } from 'quenby-store';
import { ENABLED, disabledRules, isCheckEnabled } from './grammar-settings';
import {
  GrammarUnavailableError,
  LanguageToolBackend,
  type GrammarError,
} from './language-tool-backend';

/** What was found in the text that a block had then. */
interface CheckedBlock {
  readonly text: string;
  readonly errors: readonly GrammarError[];
}

type Texts = Map<string, string>;
type Results = Map<string, CheckedBlock>;

/** One round through the changed blocks of a draft. */
interface Pass {
  /** Those that it has not come to yet. */
  readonly blocks: Texts;
  isCancelled: boolean;
}

/** What is known of the grammar of all drafts that are open in this window, block by block. */
class GrammarCheckStoreClass extends QuenbyStore {
  private isOn = false;
  private backend: LanguageToolBackend | null = null;
  private readonly dismissedRules = new Set<string>();
  private subscription: { dispose(): void } | null = null;
  // By the drafts' `headerMessageId`.
  private readonly changedBlocks = new Map<string, Texts>();
  /** What each block was last said to hold. An answer about anything else comes too late. */
  private readonly latestTexts = new Map<string, Texts>();
  private readonly results = new Map<string, Results>();
  private readonly passes = new Map<string, Pass>();

  activate(): void {
    this.backend = new LanguageToolBackend();
    this.isOn = isCheckEnabled();
    for (const id of disabledRules()) this.dismissedRules.add(id);
    this.subscription = AppEnv.config.onDidChange(ENABLED, () => {
      this.isOn = isCheckEnabled();
      if (!this.isOn) this.forgetDrafts();
      this.trigger();
    });
  }

  deactivate(): void {
    this.subscription?.dispose();
    this.subscription = null;
    this.forgetDrafts();
  }

  isEnabled(): boolean {
    return this.isOn;
  }

  isUnavailable(): boolean {
    return this.backend !== null && !this.backend.isAvailable();
  }

  /** @param draftId without it, whether any draft is being checked */
  isChecking(draftId?: string): boolean {
    return draftId === undefined ? this.passes.size > 0 : this.passes.has(draftId);
  }

  errorCount(draftId: string): number {
    const blocks = [...this.allErrorsForDraft(draftId).values()];
    return blocks.reduce((count, { errors }) => count + errors.length, 0);
  }

  allErrorsForDraft(draftId: string): ReadonlyMap<string, CheckedBlock> {
    return this.results.get(draftId) ?? new Map<string, CheckedBlock>();
  }

  hasDirtyBlocks(draftId: string): boolean {
    return (this.changedBlocks.get(draftId)?.size ?? 0) > 0;
  }

  markDirty(draftId: string, blockKey: string, blockText: string): void {
    if (!this.isOn) return;
    for (const texts of [this.changedBlocks, this.latestTexts]) {
      texts.set(draftId, (texts.get(draftId) ?? new Map()).set(blockKey, blockText));
    }
  }

  clearBlock(draftId: string, blockKey: string): void {
    this.changedBlocks.get(draftId)?.delete(blockKey);
    this.latestTexts.get(draftId)?.delete(blockKey);
    const results = this.results.get(draftId);
    if (!results) return;
    results.delete(blockKey);
    this.trigger();
  }

  clearDraft(draftId: string): void {
    this.results.delete(draftId);
    this.changedBlocks.delete(draftId);
    this.latestTexts.delete(draftId);
    this.cancel(draftId);
    this.trigger();
  }

  dismissRule(ruleId: string): void {
    this.dismissedRules.add(ruleId);
    this.backend?.addDisabledRule(ruleId);
    for (const results of this.results.values()) {
      for (const [key, { text, errors }] of results) {
        results.set(key, { text, errors: this.withoutDismissed(errors) });
      }
    }
    this.trigger();
  }

  /** Resolves with false when there was nothing to do, or another pass has taken over. */
  async checkDirtyBlocks(draftId: string): Promise<boolean> {
    const { backend } = this;
    if (!this.isOn || !backend || !this.hasDirtyBlocks(draftId)) return false;
    const changed = this.changedBlocks.get(draftId)!;
    this.changedBlocks.delete(draftId);
    // What nobody checks need not leave the computer.
    if (!backend.isAvailable()) return false;
    // With what the former pass leaves undone, or nobody would ever look at that.
    const undone = this.passes.get(draftId)?.blocks ?? [];
    const blocks = new Map([...changed, ...[...undone].filter(([key]) => !changed.has(key))]);
    this.cancel(draftId);
    const pass: Pass = { blocks, isCancelled: false };
    this.passes.set(draftId, pass);
    const results = this.results.get(draftId) ?? new Map<string, CheckedBlock>();
    this.results.set(draftId, results);
    this.trigger();

    for (const [key, text] of blocks) {
      if (pass.isCancelled) break;
      blocks.delete(key);
      const isLatest = () => this.latestTexts.get(draftId)?.get(key) === text;
      if (!isLatest()) continue;
      if (text.trim() === '') {
        results.delete(key);
        continue;
      }
      try {
        const errors = await backend.check(text, draftId);
        if (isLatest()) results.set(key, { text, errors: this.withoutDismissed(errors) });
      } catch (error) {
        if (error instanceof GrammarUnavailableError) {
          this.changedBlocks.clear();
          this.trigger();
          break;
        }
        console.warn(`Grammar check failed for block ${key}:`, error);
      }
    }

    const isLast = this.passes.get(draftId) === pass;
    if (isLast) this.passes.delete(draftId);
    this.trigger();
    return isLast;
  }

  private withoutDismissed(errors: readonly GrammarError[]): readonly GrammarError[] {
    return errors.filter(({ ruleId }) => !this.dismissedRules.has(ruleId));
  }

  /** It stops before its next request. */
  private cancel(draftId: string) {
    const pass = this.passes.get(draftId);
    if (pass) pass.isCancelled = true;
    this.passes.delete(draftId);
  }

  private forgetDrafts() {
    this.results.clear();
    this.changedBlocks.clear();
    this.latestTexts.clear();
    for (const draftId of [...this.passes.keys()]) this.cancel(draftId);
  }
}

export const GrammarCheckStore = new GrammarCheckStoreClass();
