import { Node, Range, type Ancestor, type Descendant, type Operation } from 'slate';
import { isBlock, isInline, type EditorElement, type EditorMark } from './document-model';

/** What an editor shows, for its owner to keep. Nothing in it ever changes; there is a new one. */
export interface EditorValue {
  readonly children: Descendant[];
  readonly selection: Range | null;
  readonly isFocused: boolean;
  /** What all selected text has, or what the next typed character gets. */
  readonly activeMarks: readonly EditorMark[];
  readonly decorations: readonly TextDecoration[];
}

/** A range that is drawn in some manner, and does not belong to the text. */
export interface TextDecoration extends Range {
  readonly mark: EditorMark;
  /** Whether text that is typed at its edge gets it too. */
  readonly grows?: boolean;
}

/**
 * One step of a change. "set_value" stands for what leaves the text as it is: formats for what is
 * typed next, other decorations, or a text that the owner has set itself.
 */
export type EditorOperation = Operation | { readonly type: 'set_value' };

export interface EditorChange {
  readonly operations: readonly EditorOperation[];
  readonly value: EditorValue;
}

type Place = Pick<EditorValue, 'children' | 'selection'>;

export function valueOf(children: Descendant[]): EditorValue {
  return { children, selection: null, isFocused: false, activeMarks: [], decorations: [] };
}

/** The blocks around the caret, from the outermost to the one that holds its text. */
export function blocksAtFocus({ children, selection }: Place): EditorElement[] {
  const blocks: EditorElement[] = [];
  for (const index of selection?.focus.path ?? []) {
    const node = (blocks.at(-1)?.children ?? children)[index];
    if (!isBlock(node)) break;
    blocks.push(node);
  }
  return blocks;
}

export const focusBlock = (place: Place) => blocksAtFocus(place).at(-1);

export function inlinesInSelection({ children, selection }: Place, type: string): EditorElement[] {
  if (!selection) return [];
  const [start, end] = Range.edges(selection);
  const root = { children } as unknown as Ancestor;
  if (!Node.has(root, start.path) || !Node.has(root, end.path)) return [];
  return [...Node.elements(root, { from: start.path, to: end.path })]
    .map(([node]) => node)
    .filter(node => isInline(node) && node.type === type);
}

/** Whether only the caret has moved, say, so that the draft need not be saved. */
export function leavesTextAlone({ operations }: Pick<EditorChange, 'operations'>): boolean {
  const isOfView = ({ type }: EditorOperation) => type === 'set_selection' || type === 'set_value';
  return operations.length > 0 && operations.every(isOfView);
}
