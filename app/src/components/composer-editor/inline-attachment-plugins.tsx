import { useContext } from 'react';
import { Node, Path } from 'slate';
import { ReactEditor } from 'slate-react';
import type { File } from '../../flux/models/file';
import { hub } from '../../global/hub';
import { ImageAttachmentItem } from '../image-attachment-item';
import {
  emptyBlock,
  isLeafBlock,
  isVoid,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import { DraftContext } from './draft-context';
import {
  stringData,
  writtenAsDrawn,
  type ComposerEditorPlugin,
  type HtmlRule,
  type NodeProps,
} from './editor-plugin';
import { isQuoteNode } from './quoted-text';

export const IMAGE_TYPE = 'image';

interface ImageSize {
  readonly width?: number;
  readonly height?: number;
}

const sizeOf = (node: EditorElement) => node.data?.imgProps as ImageSize | undefined;

/** An attached picture of the draft; nothing shows when the draft has no such file. */
function InlineImage({ editor, ...props }: NodeProps & { readonly editor: LiveEditor }) {
  const { node, attributes, children, isFocused } = props;
  const contentId = stringData(node.data, 'contentId');
  const file = useContext(DraftContext)?.files.find(each => each.contentId === contentId);
  if (!file) return <span {...attributes}>{children}</span>;
  const path = () => ReactEditor.findPath(editor, node);
  return (
    <span {...attributes}>
      {children}
      <ImageAttachmentItem
        className={`file-upload custom-block${isFocused ? ' focused' : ''}`}
        filePath={hub().AttachmentStore.pathForFile(file) ?? undefined}
        displayName={file.filename ?? undefined}
        imgProps={sizeOf(node)}
        onRemoveAttachment={() => editor.removeNodes({ at: path() })}
        onResized={(width, height) =>
          editor.setNodes({ data: { contentId, imgProps: { width, height } } }, { at: path() })
        }
      />
    </span>
  );
}

const renderNode: ComposerEditorPlugin['renderNode'] = (props, editor, next) => {
  const { node } = props;
  if (node.type !== IMAGE_TYPE) return next();
  if (editor && !props.targetIsHTML) return <InlineImage {...props} editor={editor} />;
  return <img alt="" src={`cid:${stringData(node.data, 'contentId')}`} {...sizeOf(node)} />;
};

const readImage: HtmlRule['deserialize'] = element => {
  const source = element.getAttribute('src') ?? '';
  if (element.localName !== 'img' || !source.startsWith('cid:')) return undefined;
  const size = (name: string) => {
    const number = parseInt(element.getAttribute(name) ?? '', 10);
    return Number.isNaN(number) ? {} : { [name]: number };
  };
  const imgProps = { ...size('width'), ...size('height') };
  const contentId = source.slice(source.lastIndexOf('cid:') + 'cid:'.length);
  return {
    type: IMAGE_TYPE,
    data: { contentId, ...(Object.keys(imgProps).length > 0 && { imgProps }) },
    children: [],
  };
};

export const changes = {
  /** Puts a picture at the caret, or at the end of the text before it where none can stand. */
  insert(editor: LiveEditor, file: Pick<File, 'contentId'>): void {
    const image = {
      type: IMAGE_TYPE,
      data: { contentId: file.contentId },
      children: [{ text: '' }],
    };
    const place = editor.selection?.anchor ?? editor.start([]);
    let path: Path | null = Path.parent(place.path);
    if (canHoldImage(Node.get(editor, path))) {
      editor.insertNodes(image, { select: true, ...(!editor.selection && { at: place }) });
    } else {
      path = blockBefore(editor, path);
      if (!path) editor.insertNodes(emptyBlock(), { at: (path = [0]) });
      editor.insertNodes(image, { at: editor.end(path), select: true });
    }
    editor.move({ unit: 'offset' });
  },
};

const canHoldImage = (node: unknown) => isLeafBlock(node) && !isVoid(node) && !isQuoteNode(node);

function blockBefore(editor: LiveEditor, path: Path): Path | null {
  const [before] = editor.nodes({
    at: { anchor: editor.start([]), focus: editor.start(path) },
    match: canHoldImage,
    reverse: true,
  });
  return before ? before[1] : null;
}

const InlineAttachmentPlugin: ComposerEditorPlugin = {
  renderNode,
  rules: [{ deserialize: readImage, ...writtenAsDrawn({ renderNode }) }],
};

export default [InlineAttachmentPlugin];
