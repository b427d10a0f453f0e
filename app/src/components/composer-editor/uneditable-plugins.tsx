import { useContext } from 'react';
import { Path } from 'slate';
import { ReactEditor } from 'slate-react';
import { isOwnMessageId } from '../../flux/models/utils/own-message-id';
import { localized } from '../../intl';
import { PAGE_CLASS } from '../../services/message-page';
import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { RetinaImg } from '../retina-img';
import type { LiveEditor } from './document-model';
import { withPicturesOf } from './copied-pictures';
import { DraftContext, QuotedPicturesContext } from './draft-context';
import {
  stringData,
  writtenAsDrawn,
  type ComposerEditorPlugin,
  type HtmlRule,
  type NodeProps,
} from './editor-plugin';
import { isPutInHere } from './put-in-here';
import { isQuoteNode } from './quoted-text';
import { sanitizeUneditableHtml, withoutRemoteContent } from './uneditable-html';

export const UNEDITABLE_TYPE = 'uneditable';

/** What the editor has no blocks for. It stays as it was written, and can only go as a whole. */
export const UNEDITABLE_TAGS = ['table', 'img', 'center', 'signature', 'hr'];

export function isUneditable(element: Element): boolean {
  const isInlineImage =
    element.localName === 'img' && element.getAttribute('src')?.startsWith('cid:');
  const isPage = element.classList.contains(PAGE_CLASS);
  return (UNEDITABLE_TAGS.includes(element.localName) && !isInlineImage) || isPage;
}

function UneditableBlock({ editor, ...props }: NodeProps & { readonly editor: LiveEditor }) {
  const { node, attributes, children, isFocused } = props;
  const path = ReactEditor.findPath(editor, node);
  const draft = useContext(DraftContext);
  // Each mail program marks quotes in a way of its own, and some not at all.
  const isFromElsewhere = draft !== undefined && !isOwnMessageId(draft.headerMessageId);
  const clean = sanitizeUneditableHtml(stringData(node.data, 'html'));
  const isQuoted =
    Path.ancestors(path).some(each => isQuoteNode(editor.node(each)[0])) ||
    (isFromElsewhere && !isPutInHere(clean));
  const mayLoad = useContext(QuotedPicturesContext) || !isQuoted;
  const html = withPicturesOf(clean, draft?.files);
  return (
    <div {...attributes} className={`uneditable custom-block${isFocused ? ' focused' : ''}`}>
      <a
        className="uneditable-remove"
        contentEditable={false}
        onClick={event => {
          event.stopPropagation();
          event.preventDefault();
          editor.removeNodes({ at: ReactEditor.findPath(editor, node) });
        }}
      >
        <RetinaImg
          name="image-cancel-button.png"
          title={localized('Remove HTML')}
          mode={RetinaImg.Mode.ContentPreserve}
        />
      </a>
      <div
        className="uneditable-content"
        contentEditable={false}
        dangerouslySetInnerHTML={{ __html: mayLoad ? html : withoutRemoteContent(html) }}
      />
      <div style={{ position: 'absolute', height: 0, overflow: 'hidden' }}>{children}</div>
    </div>
  );
}

const renderNode: ComposerEditorPlugin['renderNode'] = (props, editor, next) => {
  if (props.node.type !== UNEDITABLE_TYPE) return next();
  if (editor && !props.targetIsHTML) return <UneditableBlock {...props} editor={editor} />;
  const __html = sanitizeUneditableHtml(stringData(props.node.data, 'html'));
  return <div dangerouslySetInnerHTML={{ __html }} />;
};

const readUneditable: HtmlRule['deserialize'] = element => {
  const kept = isUneditable(element) ? element : writtenByUs(element);
  if (!kept) return undefined;
  const html = SanitizeTransformer.runSyncForAppDocument(kept.outerHTML);
  return { type: UNEDITABLE_TYPE, data: { html }, children: [] };
};

/** The `div` that we put around it. Otherwise each time that a draft is saved would add another. */
function writtenByUs(element: Element): Element | null {
  const [only, ...others] = element.childNodes;
  const isWrapper = element.localName === 'div' && element.attributes.length === 0;
  if (!isWrapper || others.length > 0 || only?.nodeType !== 1) return null;
  return isUneditable(only as Element) ? (only as Element) : null;
}

const UneditablePlugin: ComposerEditorPlugin = {
  renderNode,
  rules: [{ deserialize: readUneditable, ...writtenAsDrawn({ renderNode }) }],
};

export default [UneditablePlugin];
