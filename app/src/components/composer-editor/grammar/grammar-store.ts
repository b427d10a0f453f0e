/** One thing that a grammar check has found in a block's text. */
export interface GrammarIssue {
  readonly offset: number;
  readonly length: number;
  readonly message: string;
  readonly shortMessage: string;
  readonly replacements: readonly string[];
  readonly ruleId: string;
  readonly category: string;
}

/** What the feature offers that checks the texts. Blocks are known by keys of the editor. */
export interface GrammarCheckStore {
  isEnabled(): boolean;
  /** Keeps the text for the next check, in place of an earlier one of this block. */
  markDirty(draftId: string, blockKey: string, text: string): void;
  clearBlock(draftId: string, blockKey: string): void;
  hasDirtyBlocks(draftId: string): boolean;
  /** Resolves with false when there was nothing to do, or another check has taken over. */
  checkDirtyBlocks(draftId: string): Promise<boolean>;
  /** By block, each with the text that was checked. */
  allErrorsForDraft(
    draftId: string,
  ): ReadonlyMap<string, { readonly text: string; readonly errors: readonly GrammarIssue[] }>;
  dismissRule(ruleId: string): void;
}

/** There is none until the feature brings it. */
export const grammarCheck: { store: GrammarCheckStore | null } = { store: null };
