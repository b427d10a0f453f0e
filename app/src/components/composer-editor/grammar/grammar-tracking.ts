/*
 * Decides when a draft's texts are checked and when the results are drawn. A change marks the
 * altered blocks in the store and restarts a timer; when that fires, the store checks what is
 * marked, and the results become decorations. The state is kept by draft at module level, beside a
 * count of compositions for each editor. While an input method is at work, changes are not marked
 * and results wait for its end.
 */
import { Node, type Descendant } from 'slate';
import type { LiveEditor } from '../document-model';
import {
  applyGrammarDecorations,
  blockKeyOf,
  isGrammarDecoration,
  replaceGrammarDecorations,
} from './grammar-decorations';
import { grammarCheck, type GrammarCheckStore } from './grammar-store';

const PAUSE_AFTER_CHANGE_MS = 800;
/** Typing goes on while a check is ahead; its texts need not be compared with every key. */
const REST_AFTER_SCHEDULING_MS = 300;
const PAUSE_BEFORE_REST_MS = 700;
const PAUSE_BEFORE_FIRST_CHECK_MS = 300;

interface PendingCheck {
  readonly timer: ReturnType<typeof setTimeout>;
  readonly scheduledAt: number;
}

// All by the draft's `headerMessageId`.

/** A closed editor must not stay because of this, with all that it can undo. */
const latestEditorByDraft = new Map<string, WeakRef<LiveEditor>>();
/** Its blocks by their keys, as they were when a change was last looked at. */
const previousDocumentByDraft = new Map<string, ReadonlyMap<string, Descendant>>();
const debounceTimers = new Map<string, PendingCheck>();
/** Their results came while an input method was at work. */
const pendingApplyByDraft = new Set<string>();
const compositions = new WeakMap<LiveEditor, number>();

const isComposing = (editor: LiveEditor) => (compositions.get(editor) ?? 0) > 0;
const draftIdOf = (editor: LiveEditor) => editor.propsForPlugins.draft?.headerMessageId;

const blocksByKey = (editor: LiveEditor) =>
  new Map(editor.children.map(block => [blockKeyOf(editor, block), block]));

/** Hands the store every block whose text has changed, and has it look at them after a pause. */
export function trackChange(editor: LiveEditor): void {
  const draftId = draftIdOf(editor);
  if (!draftId) return;
  // Remembered before the store is asked for, so that `requestInitialCheckForDraft` finds the
  // editor even if the feature arrives after the last change.
  if (latestEditorByDraft.get(draftId)?.deref() !== editor) {
    latestEditorByDraft.set(draftId, new WeakRef(editor));
  }
  const { store } = grammarCheck;
  if (!store?.isEnabled() || isComposing(editor)) return;
  const pending = debounceTimers.get(draftId);
  // A skipped change neither marks blocks nor moves the timer. With changes at 0, 100 and 350 ms,
  // the second is skipped and the third moves the check from 800 to 1150 ms.
  if (pending && Date.now() - pending.scheduledAt < REST_AFTER_SCHEDULING_MS) return;

  markChangedBlocks(store, draftId, editor);
  scheduleCheck(draftId, editor, PAUSE_AFTER_CHANGE_MS);
}

function markChangedBlocks(store: GrammarCheckStore, draftId: string, editor: LiveEditor) {
  const blocks = blocksByKey(editor);
  const previous = previousDocumentByDraft.get(draftId) ?? new Map<string, Descendant>();
  for (const [key, block] of blocks) {
    const before = previous.get(key);
    // Slate makes new objects for changed nodes and keeps the rest, so the same object means the
    // same text, which need not be read.
    if (before === block) continue;
    const text = Node.string(block);
    // New formatting also gives a new object, but with equal text there is nothing to check again.
    if (!before || Node.string(before) !== text) store.markDirty(draftId, key, text);
  }
  for (const key of previous.keys()) if (!blocks.has(key)) store.clearBlock(draftId, key);
  previousDocumentByDraft.set(draftId, blocks);
}

function scheduleCheck(draftId: string, editor: LiveEditor, delay: number) {
  clearTimeout(debounceTimers.get(draftId)?.timer);
  const timer = setTimeout(() => {
    debounceTimers.delete(draftId);
    void check(draftId, editor);
  }, delay);
  debounceTimers.set(draftId, { timer, scheduledAt: Date.now() });
}

async function check(draftId: string, editor: LiveEditor) {
  const { store } = grammarCheck;
  if (!store) return;
  // The last letters may have come while changes were not looked at.
  if (store.isEnabled() && !isComposing(editor)) markChangedBlocks(store, draftId, editor);
  if (!(await store.checkDirtyBlocks(draftId))) return;
  // A composition may have begun during the wait, and redrawing the text could disturb it. Only
  // the draft is noted, since the results stay in the store until `endComposition` has them drawn.
  if (isComposing(editor)) {
    pendingApplyByDraft.add(draftId);
    return;
  }
  applySafely(editor, draftId);
  // Blocks may have been marked during the check, or while applying, when a text no longer matched
  // its result. The store is read again because it may have been replaced or removed meanwhile.
  if (grammarCheck.store?.hasDirtyBlocks(draftId)) {
    scheduleCheck(draftId, editor, PAUSE_BEFORE_REST_MS);
  }
}

/**
 * A failure here costs the underlines, but the remaining blocks still get their check.
 */
function applySafely(editor: LiveEditor, draftId: string) {
  try {
    applyGrammarDecorations(editor, draftId);
  } catch (error) {
    console.error('Grammar check: failed to apply decorations', error);
  }
}

export function startComposition(editor: LiveEditor): void {
  compositions.set(editor, (compositions.get(editor) ?? 0) + 1);
}

export function endComposition(editor: LiveEditor): void {
  // Held at zero: after an end without a start, a count of -1 would make the next start look like
  // no composition.
  compositions.set(editor, Math.max(0, (compositions.get(editor) ?? 0) - 1));
  const draftId = draftIdOf(editor);
  // `delete` also takes the draft off the list, so it comes last; run any earlier, it would lose
  // the waiting results when a composition is still open.
  if (isComposing(editor) || !draftId || !pendingApplyByDraft.delete(draftId)) return;
  requestAnimationFrame(() => applySafely(editor, draftId));
}

export function requestInitialCheckForDraft(draftId: string): void {
  const { store } = grammarCheck;
  const editor = latestEditorByDraft.get(draftId)?.deref();
  if (!store || !editor) return;
  // Every block is marked here, whether it has changed or not, since the draft may never have been
  // checked.
  for (const [key, block] of blocksByKey(editor)) store.markDirty(draftId, key, Node.string(block));
  scheduleCheck(draftId, editor, PAUSE_BEFORE_FIRST_CHECK_MS);
}

export function cleanupDraft(draftId: string): void {
  // A timer left running would check the draft after all and store its blocks again.
  clearTimeout(debounceTimers.get(draftId)?.timer);
  debounceTimers.delete(draftId);
  previousDocumentByDraft.delete(draftId);
  latestEditorByDraft.delete(draftId);
  pendingApplyByDraft.delete(draftId);
}

export function clearAllGrammarDecorations(): void {
  for (const latest of latestEditorByDraft.values()) {
    const editor = latest.deref();
    // Editors that are already gone, or have no such underlines, are left alone.
    if (editor?.decorations.some(isGrammarDecoration)) replaceGrammarDecorations(editor, []);
  }
}
