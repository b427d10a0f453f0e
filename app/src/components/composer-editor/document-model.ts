import { Element, Node, type BaseEditor, type Descendant } from 'slate';
import type { HistoryEditor } from 'slate-history';
import type { ReactEditor } from 'slate-react';
import type { Message } from '../../flux/models/message';
import type { EditorValue, TextDecoration } from './editor-value';

export type NodeData = Readonly<Record<string, unknown>>;

/** A format of a run of text, such as "bold", or "color" with its value. */
export interface EditorMark {
  readonly type: string;
  readonly data?: NodeData;
}

/** A run of text with the same formats. The first of them is written as the innermost element. */
export interface EditorText {
  text: string;
  marks?: readonly EditorMark[];
  /** Only there while it is drawn. */
  decoration?: EditorMark;
}

/** A block, which holds either blocks or text with inlines in it, or such an inline. */
export interface EditorElement {
  type: string;
  data?: NodeData;
  children: Descendant[];
}

/** What the owner of an editor tells its plug-ins. */
export interface PropsForPlugins {
  readonly draft?: Message;
  readonly session?: unknown;
  readonly inTemplateEditor?: boolean;
  /** The message that is quoted may show its own pictures from the web. */
  readonly showsQuotedPictures?: boolean;
}

/** The editor of a mounted text, for plug-ins and owners to change it. */
export interface LiveEditor extends BaseEditor, ReactEditor, HistoryEditor {
  propsForPlugins: PropsForPlugins;
  /** What it shows now, also when its owner has not heard of the last change yet. */
  readonly value: EditorValue;
  /** Drawn over the text without being part of it. They move along with it. */
  readonly decorations: readonly TextDecoration[];
  setDecorations(decorations: readonly TextDecoration[]): void;
  /** What the next typed text gets. */
  setTypingMarks(marks: readonly EditorMark[]): void;
  /**
   * Shows another text in place of this one and gives the value that it then has. It is not reported
   * as a change, since whoever calls this knows it already.
   */
  replaceDocument(value: Pick<EditorValue, 'children'>): EditorValue;
  /** Whether a value came from here. When it comes back late, the text has gone on already. */
  hasGiven(value: EditorValue): boolean;
}

declare module 'slate' {
  interface CustomTypes {
    Editor: LiveEditor;
    Element: EditorElement;
    Text: EditorText;
  }
}

export const DEFAULT_BLOCK = 'div';

/** A field of a template, in whose place the person writes. */
export const VARIABLE_TYPE = 'templatevar';

/** Nodes without text of their own, which the caret passes as one. */
export const schema = {
  voidBlocks: ['uneditable'],
  voidInlines: [VARIABLE_TYPE, 'emoji', 'image'],
} as const;

const VOIDS: ReadonlySet<string> = new Set([...schema.voidBlocks, ...schema.voidInlines]);
const INLINES: ReadonlySet<string> = new Set(schema.voidInlines);

export const isVoid = (node: EditorElement) => VOIDS.has(node.type);
export const isInline = (node: EditorElement) => INLINES.has(node.type);

export function isBlock(node: unknown): node is EditorElement {
  return Element.isElement(node) && !isInline(node);
}

/** Whether it holds text and not further blocks. */
export function isLeafBlock(node: unknown): node is EditorElement {
  return isBlock(node) && !isBlock(node.children[0]);
}

export function nodeIsEmpty(node: EditorElement): boolean {
  const [only, ...others] = node.children;
  return Node.string(node) === '' && others.length === 0 && (!only || 'text' in only);
}

export function emptyBlock(type = DEFAULT_BLOCK): EditorElement {
  return { type, children: [{ text: '' }] };
}
