import { useEffect, useRef, useState, type RefObject } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { File } from '../flux/models/file';
import { isRTL, localized } from '../intl';
import { closeByGoingBack } from '../services/back-button';
import { browserPreviewKind, imageTypeForPreview } from '../services/preview-kind';
import { PdfPages } from './pdf-pages';
import { DocumentPage } from './document-page';

interface PreviewedFile {
  readonly file: File;
  readonly read: (signal: AbortSignal) => Promise<ArrayBuffer>;
  /** Where the page finds a picture. Without it, the picture is made of what was read. */
  readonly pictureAddress?: string;
  /** For documents that become a page. */
  readonly readAsHTML?: () => Promise<string>;
  readonly onDownload: () => void;
}

const ID = 'quenby-attachment-preview';
const TEXT_PREVIEW_BYTES = 1024 * 1024;

interface OpenPreview {
  readonly root: Root;
  readonly container: HTMLElement;
  readonly hasClosed: () => void;
}

let open: OpenPreview | null = null;

/**
 * Shows an attachment over the page. Nothing in the file runs: pictures are only
 * drawn, texts are plain, and the pages of a PDF become pictures.
 */
export function openAttachmentPreview(previewed: PreviewedFile): void {
  closeAttachmentPreview();
  const container = Object.assign(document.createElement('div'), { id: ID });
  document.body.append(container);
  const hasClosed = closeByGoingBack(closeAttachmentPreview);
  open = { root: createRoot(container), container, hasClosed };
  open.root.render(<AttachmentPreview {...previewed} onClose={closeAttachmentPreview} />);
}

export function closeAttachmentPreview(): void {
  if (!open) return;
  open.root.unmount();
  open.container.remove();
  open.hasClosed();
  open = null;
}

type Content =
  | { readonly status: 'loading' | 'error' }
  | {
      readonly status: 'ready';
      readonly picture?: string;
      readonly text?: string;
      readonly html?: string;
    };

function AttachmentPreview(previewed: PreviewedFile & { readonly onClose: () => void }) {
  const { file, onDownload, onClose } = previewed;
  const [content, setContent] = useState<Content>({ status: 'loading' });
  const [note, setNote] = useState<string | null>(null);
  const pages = useRef<HTMLDivElement>(null);
  const closeButton = useFocusWhileOpen();
  useEscape(onClose);

  useEffect(() => {
    const closing = new AbortController();
    const { signal } = closing;
    load(previewed, { pages: pages.current, signal, setContent, setNote }).catch(() => {
      if (!signal.aborted) setContent({ status: 'error' });
    });
    return () => closing.abort();
  }, [previewed]);

  const name = file.displayName() || file.filename || '';
  return (
    <div
      className="attachment-preview-backdrop"
      dir={isRTL ? 'rtl' : undefined}
      onMouseDown={event => event.target === event.currentTarget && onClose()}
    >
      <div className="attachment-preview" role="dialog" aria-modal aria-label={name}>
        <header className="attachment-preview-header">
          <span className="attachment-preview-name" title={name}>
            {name}
          </span>
          <span
            className="attachment-preview-badge"
            title={localized(
              'This file is shown read-only. Scripts, links and remote content inside it are turned off.',
            )}
          >
            {localized('Protected view')}
          </span>
          <button className="btn" onClick={onDownload}>
            {localized('Download')}
          </button>
          <button ref={closeButton} className="btn" onClick={onClose}>
            {localized('Close')}
          </button>
        </header>
        {note && <div className="attachment-preview-note">{note}</div>}
        <div className="attachment-preview-body">
          <Body content={content} />
          {browserPreviewKind(file) === 'pdf' && content.status !== 'error' && (
            <div ref={pages} className="attachment-preview-pages" />
          )}
        </div>
      </div>
    </div>
  );
}

function Body({ content }: { readonly content: Content }) {
  if (content.status !== 'ready') {
    return (
      <p className="attachment-preview-message">
        {content.status === 'error'
          ? localized('This file could not be previewed. You can still download it.')
          : localized('Loading preview…')}
      </p>
    );
  }
  const { picture, text, html } = content;
  return (
    <>
      {picture && <img className="attachment-preview-image" src={picture} alt="" />}
      {text !== undefined && <pre className="attachment-preview-text">{text}</pre>}
      {html !== undefined && <DocumentPage html={html} />}
    </>
  );
}

interface Viewer {
  readonly pages: HTMLElement | null;
  /** Tells that the viewer has closed. */
  readonly signal: AbortSignal;
  readonly setContent: (content: Content) => void;
  readonly setNote: (note: string) => void;
}

async function load(previewed: PreviewedFile, viewer: Viewer): Promise<void> {
  const { file, read, pictureAddress, readAsHTML } = previewed;
  const { pages, signal, setContent, setNote } = viewer;
  if (readAsHTML) {
    const html = await readAsHTML();
    signal.throwIfAborted();
    setContent({ status: 'ready', html });
    return;
  }
  const bytes = await read(signal);
  signal.throwIfAborted();
  switch (browserPreviewKind(file)) {
    case 'image': {
      if (pictureAddress) {
        setContent({ status: 'ready', picture: pictureAddress });
        break;
      }
      const blob = new Blob([bytes], { type: imageTypeForPreview(file) });
      const picture = URL.createObjectURL(blob);
      signal.addEventListener('abort', () => URL.revokeObjectURL(picture));
      setContent({ status: 'ready', picture });
      break;
    }
    case 'text':
      setContent({
        status: 'ready',
        text: new TextDecoder().decode(bytes.slice(0, TEXT_PREVIEW_BYTES)),
      });
      if (bytes.byteLength > TEXT_PREVIEW_BYTES) {
        setNote(
          localized('Only the beginning of this file is shown. Download it to see the rest.'),
        );
      }
      break;
    case 'pdf': {
      const document = await PdfPages.open(bytes, signal);
      setContent({ status: 'ready' });
      const { shown, all } = document;
      if (shown < all) {
        setNote(
          localized(
            'Showing the first %1$@ of %2$@ pages. Download the file to see the rest.',
            shown,
            all,
          ),
        );
      }
      await document.drawInto(pages!);
      break;
    }
    default:
      throw new Error('There is no preview for such files');
  }
}

/** The focus goes back where it was. Meanwhile the Tab key leads to nothing below. */
function useFocusWhileOpen(): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const former = document.activeElement;
    const windowBelow = document.getElementById('sheet-container');
    windowBelow?.toggleAttribute('inert', true);
    button.current!.focus();
    return () => {
      windowBelow?.toggleAttribute('inert', false);
      if (former instanceof HTMLElement && former.isConnected) former.focus();
    };
  }, []);
  return button;
}

/** Nothing below the viewer hears the key. */
function useEscape(onClose: () => void) {
  useEffect(() => {
    const closing = new AbortController();
    document.addEventListener(
      'keydown',
      event => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        onClose();
      },
      { capture: true, signal: closing.signal },
    );
    return () => closing.abort();
  }, [onClose]);
}
