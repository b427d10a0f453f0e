import { useCallback, type ReactNode } from 'react';
import {
  useFocused,
  useSelected,
  useSlateStatic,
  type RenderElementProps,
  type RenderLeafProps,
} from 'slate-react';
import { isVoid, type EditorMark, type LiveEditor } from './document-model';
import type { ComposerEditorPlugin, MarkProps, NodeProps } from './editor-plugin';

/** Draws nodes and formats as the first plug-in does that knows them. */
export function useDrawing(plugins: readonly ComposerEditorPlugin[]) {
  const renderElement = useCallback(
    (props: RenderElementProps) => {
      const Kind = isVoid(props.element) ? VoidNode : TextNode;
      return <Kind {...props} plugins={plugins} />;
    },
    [plugins],
  );
  const renderLeaf = useCallback(
    (props: RenderLeafProps) => <Leaf {...props} plugins={plugins} />,
    [plugins],
  );
  return { renderElement, renderLeaf };
}

interface WithPlugins {
  readonly plugins: readonly ComposerEditorPlugin[];
}

function TextNode({ plugins, element, attributes, children }: RenderElementProps & WithPlugins) {
  const editor = useSlateStatic();
  return drawnNode(plugins, editor, { node: element, attributes, children });
}

/** Only these show whether they are selected: each of them is told of every change. */
function VoidNode({ plugins, element, attributes, children }: RenderElementProps & WithPlugins) {
  const editor = useSlateStatic();
  const isSelected = useSelected({ suppressThrow: true });
  const isFocused = useFocused() && isSelected;
  const props = { node: element, attributes, children, isSelected, isFocused };
  return drawnNode(plugins, editor, props);
}

function Leaf({ plugins, leaf, attributes, children }: RenderLeafProps & WithPlugins) {
  const editor = useSlateStatic();
  const marks = [...(leaf.marks ?? []), ...(leaf.decoration ? [leaf.decoration] : [])];
  return (
    <span {...attributes}>
      {marks.reduce<ReactNode>(
        (content, mark) => drawnMark(plugins, editor, mark, content),
        children,
      )}
    </span>
  );
}

function drawnNode(plugins: WithPlugins['plugins'], editor: LiveEditor, props: NodeProps) {
  const draw = (index: number): ReactNode => {
    const plugin = plugins[index];
    if (!plugin) return <div {...props.attributes}>{props.children}</div>;
    const next = () => draw(index + 1);
    return plugin.renderNode ? plugin.renderNode(props, editor, next) : next();
  };
  return draw(0);
}

function drawnMark(
  plugins: WithPlugins['plugins'],
  editor: LiveEditor,
  mark: EditorMark,
  children: ReactNode,
) {
  const props: MarkProps = { mark, children };
  const draw = (index: number): ReactNode => {
    const plugin = plugins[index];
    if (!plugin) return children;
    const next = () => draw(index + 1);
    return plugin.renderMark ? plugin.renderMark(props, editor, next) : next();
  };
  return draw(0);
}
