import type { KeyboardEvent } from 'react';
import { Range } from 'slate';
import type { LiveEditor } from './document-model';
import type { ComposerEditorPlugin } from './editor-plugin';
import { focusBlock } from './editor-value';
import { TextRun } from './text-run';

export interface Replacement {
  readonly run: TextRun;
  /** What the patterns have found. */
  readonly before: RegExpExecArray | null;
  readonly after: RegExpExecArray | null;
  readonly key: string;
}

export const KEY_GOES_ON = 'key goes on';

interface AutoReplaceOptions {
  /** The characters whose typing sets it off, as key events name them. */
  readonly trigger: readonly string[];
  /** Patterns for the text that ends at the caret, and for what begins there. */
  readonly before?: RegExp;
  readonly after?: RegExp;
  readonly onlyIn?: string;
  readonly ignoreIn?: string;
  readonly when?: (editor: LiveEditor) => boolean;
  /** Returns `KEY_GOES_ON` when the key has its usual effect as well. */
  readonly change: (editor: LiveEditor, replacement: Replacement) => typeof KEY_GOES_ON | void;
}

/** Makes something else of a text when a certain character is typed, which is then not inserted. */
export function autoReplace(options: AutoReplaceOptions): ComposerEditorPlugin {
  return {
    onKeyDown(event, editor, next) {
      const replacement =
        options.trigger.includes(event.key) && isTyping(event)
          ? replacementAt(editor, event.key, options)
          : null;
      if (!replacement) return next();
      if (options.change(editor, replacement) === KEY_GOES_ON) next();
      else event.preventDefault();
    },
  };
}

/** Some keyboards have characters that are typed with AltGr, which may count as Ctrl and Alt. */
export function isTyping(event: KeyboardEvent): boolean {
  if (event.key.length !== 1 && !['Enter', 'Return'].includes(event.key)) return false;
  return !(event.ctrlKey || event.metaKey) || event.getModifierState('AltGraph');
}

function replacementAt(
  editor: LiveEditor,
  key: string,
  { before, after, onlyIn, ignoreIn, when }: AutoReplaceOptions,
): Replacement | null {
  const { selection } = editor;
  const block = focusBlock(editor);
  if (!selection || !block || Range.isExpanded(selection)) return null;
  if ((onlyIn && block.type !== onlyIn) || block.type === ignoreIn) return null;
  if (when && !when(editor)) return null;
  const run = new TextRun(editor, selection.anchor);
  const found = {
    before: before ? anew(before).exec(run.before) : null,
    after: after ? anew(after).exec(run.after) : null,
  };
  if ((before && !found.before) || (after && !found.after)) return null;
  return { run, key, ...found };
}

/** A global pattern goes on where its last search ended. */
const anew = (pattern: RegExp) => Object.assign(pattern, { lastIndex: 0 });
