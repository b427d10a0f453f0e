import { useContext, type DragEvent } from 'react';
import { Node, Range, type RangeRef } from 'slate';
import { ReactEditor } from 'slate-react';
import type { File } from '../../flux/models/file';
import { hub } from '../../global/hub';
import { attachmentAddress } from '../../services/attachment-address';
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
import { insertInline } from './insert-inline';
import { endOfReply, isQuoteNode } from './quoted-text';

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
  const place = hub().AttachmentStore.pathForFile(file);
  return (
    <span {...attributes}>
      {children}
      <ImageAttachmentItem
        className={`file-upload custom-block${isFocused ? ' focused' : ''}`}
        filePath={place ? attachmentAddress(place) : undefined}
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

/** Where pictures go that are still on their way into the draft. */
export interface PicturePlace {
  range: RangeRef;
}

/** Not between its words, which nobody sees well below what a composer shows meanwhile. */
function endOfLineAt(editor: LiveEditor, drop: DragEvent): Range | undefined {
  const at = ReactEditor.findEventRange(editor, drop, { suppressThrow: true });
  const line = at && editor.above({ at, match: isLeafBlock });
  // Below a signature, that can be a folded quote.
  const isSeen = line && ReactEditor.resolveDOMNode(editor, line[0])?.getClientRects().length;
  return isSeen ? editor.range(editor.end(line[1])) : undefined;
}

const lastPlaces = new WeakMap<LiveEditor, PicturePlace>();

export const changes = {
  /**
   * Notes where the caret is: the person may write on before a picture is there that they have pasted. Who drops one
   * means the line below the pointer, and may not see the caret's.
   */
  placeOfNext(editor: LiveEditor, drop?: DragEvent): PicturePlace | undefined {
    const selection = (drop && endOfLineAt(editor, drop)) ?? editor.selection;
    if (!selection) return undefined;
    const last = lastPlaces.get(editor);
    // Several at once stand one behind the other.
    if (last?.range.current && Range.equals(last.range.current, selection)) return last;
    const place = { range: editor.rangeRef(selection, { affinity: 'backward' }) };
    lastPlaces.set(editor, place);
    return place;
  },

  /** Leaves the caret of a person who has written on since where it is. */
  insertAt(editor: LiveEditor, place: PicturePlace, file: Pick<File, 'contentId'>): void {
    const { selection } = editor;
    const range = place.range.unref();
    const isElsewhere = range && !(selection && Range.equals(selection, range));
    const caret = isElsewhere && selection ? editor.rangeRef(selection) : null;
    if (isElsewhere) editor.select(range);
    changes.insert(editor, file);
    place.range = editor.rangeRef(editor.selection!, { affinity: 'backward' });
    const former = caret?.unref();
    if (former) editor.select(former);
  },

  /** Puts a picture at the caret, or at the end of the text before it where none can stand. */
  insert(editor: LiveEditor, { contentId }: Pick<File, 'contentId'>): void {
    const caret = editor.selection?.anchor ?? endOfReply(editor);
    if (!canHoldImage(Node.parent(editor, caret.path))) {
      const [before] = editor.nodes({
        at: { anchor: editor.start([]), focus: caret },
        match: canHoldImage,
        reverse: true,
      });
      if (!before) editor.insertNodes(emptyBlock(), { at: [0] });
      editor.select(editor.end(before ? before[1] : [0]));
    } else if (!editor.selection) {
      editor.select(caret);
    }
    insertInline(editor, IMAGE_TYPE, { contentId });
  },
};

/** The line that announces a quote, say, is not the person's own text. */
const canHoldImage = (node: unknown) => isLeafBlock(node) && !isVoid(node) && !isQuoteNode(node);

const InlineAttachmentPlugin: ComposerEditorPlugin = {
  renderNode,
  rules: [{ deserialize: readImage, ...writtenAsDrawn({ renderNode }) }],
};

export default [InlineAttachmentPlugin];
