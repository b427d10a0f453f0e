import type {
  ClipboardEvent,
  ComponentType,
  CompositionEvent,
  KeyboardEvent,
  ReactNode,
} from 'react';
import type { RenderElementProps } from 'slate-react';
import type { EditorElement, EditorMark, LiveEditor, NodeData } from './document-model';
import type { EditorValue } from './editor-value';

/** Goes on to the next plug-in, and after the last one to what the editor does by itself. */
export type Next<Result = void> = () => Result;

/**
 * Takes an event by returning without a call of `next`. What the web engine would do with it must
 * then be prevented too.
 */
export type EventHook<Event> = (event: Event, editor: LiveEditor, next: Next) => void;

export interface NodeProps {
  readonly node: EditorElement;
  readonly children: ReactNode;
  /** For the element that is drawn; absent in HTML. */
  readonly attributes?: RenderElementProps['attributes'];
  /** The caret is on it, or the selection reaches over it. Only known of nodes without text. */
  readonly isSelected?: boolean;
  /** Selected while the editor has the keyboard. */
  readonly isFocused?: boolean;
  /** Plain markup is wanted, as other mail programs get it. */
  readonly targetIsHTML?: boolean;
}

export interface MarkProps {
  readonly mark: EditorMark;
  readonly children: ReactNode;
  readonly targetIsHTML?: boolean;
}

/** Marks lie around what they format, and are put on its text at the end. */
export interface ReadMark {
  readonly mark: EditorMark;
  readonly content: readonly ReadNode[];
}

/** What a rule has made of an element. Without children a node is still to be filled. */
export type ReadNode =
  EditorElement | { text: string; marks?: readonly EditorMark[] } | ReadMark | LineEnd;

/** Parts the text before it from what follows, and leaves nothing behind. */
export const LINE_END = { isLineEnd: true } as const;
export type LineEnd = typeof LINE_END;

export type ReadChildren = (nodes: Iterable<globalThis.Node>) => ReadNode[];

export interface HtmlRule {
  /** Leaves an element to the next rule by returning nothing. */
  deserialize?(
    element: HTMLElement,
    next: ReadChildren,
    plugins: readonly ComposerEditorPlugin[],
  ): ReadNode | readonly ReadNode[] | undefined;
  serializeNode?(node: EditorElement, children: ReactNode): ReactNode;
  serializeMark?(mark: EditorMark, children: ReactNode): ReactNode;
}

export interface ToolbarComponentProps {
  readonly editor: LiveEditor;
  readonly value: EditorValue;
  readonly className?: string;
}

export interface TopLevelProps {
  readonly editor: LiveEditor;
  readonly value: EditorValue;
}

/** One ability of the editor. The order of the list decides who sees a key or an element first. */
export interface ComposerEditorPlugin {
  readonly onKeyDown?: EventHook<KeyboardEvent>;
  readonly onKeyUp?: EventHook<KeyboardEvent>;
  readonly onPaste?: EventHook<ClipboardEvent>;
  readonly onCompositionStart?: EventHook<CompositionEvent>;
  readonly onCompositionEnd?: EventHook<CompositionEvent>;
  /** After every change of the value. */
  readonly onChange?: (editor: LiveEditor, next: Next) => void;
  readonly renderNode?: (
    props: NodeProps,
    editor: LiveEditor | null,
    next: Next<ReactNode>,
  ) => ReactNode;
  readonly renderMark?: (
    props: MarkProps,
    editor: LiveEditor | null,
    next: Next<ReactNode>,
  ) => ReactNode;
  readonly rules?: readonly HtmlRule[];
  readonly toolbarComponents?: readonly ComponentType<ToolbarComponentProps>[];
  /** For the controls above and the divider after them. */
  readonly toolbarSectionClass?: string;
  /** Floats above the text. */
  readonly topLevelComponent?: ComponentType<TopLevelProps>;
  readonly appCommands?: Readonly<Record<string, (event: Event, editor: LiveEditor) => void>>;
}

const nothing = () => undefined;

/** Writes a plug-in's nodes and marks to HTML just as it draws them, without what serves editing. */
export function writtenAsDrawn({
  renderNode,
  renderMark,
}: Pick<ComposerEditorPlugin, 'renderNode' | 'renderMark'>): HtmlRule {
  return {
    serializeNode: (node, children) =>
      renderNode?.({ node, children, targetIsHTML: true }, null, nothing),
    serializeMark: (mark, children) =>
      renderMark?.({ mark, children, targetIsHTML: true }, null, nothing),
  };
}

type EventHookName =
  'onKeyDown' | 'onKeyUp' | 'onPaste' | 'onCompositionStart' | 'onCompositionEnd';

/** Offers an event to the plug-ins in their order. Returns whether one of them took it. */
export function isTakenByPlugin<Name extends EventHookName>(
  plugins: readonly ComposerEditorPlugin[],
  name: Name,
  event: Parameters<NonNullable<ComposerEditorPlugin[Name]>>[0],
  editor: LiveEditor,
): boolean {
  const hooks = plugins.flatMap(plugin => (plugin[name] as EventHook<unknown> | undefined) ?? []);
  let isTaken = true;
  const run = (index: number) => {
    const hook = hooks[index];
    if (hook) hook(event, editor, () => run(index + 1));
    else isTaken = false;
  };
  run(0);
  return isTaken;
}

export const stringData = (data: NodeData | undefined, key: string) =>
  typeof data?.[key] === 'string' ? (data[key] as string) : '';
