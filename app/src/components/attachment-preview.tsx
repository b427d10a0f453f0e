import { useEffect, useRef, type RefObject } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { File } from '../flux/models/file';
import { isRTL, localized } from '../intl';
import { closeByGoingBack } from '../platform/back-button';
import { PreviewedContent, type PreviewedFile } from './previewed-content';

interface AttachmentPreviewOptions extends PreviewedFile {
  readonly file: File;
  readonly onDownload: () => void;
}

const ID = 'quenby-attachment-preview';

interface OpenPreview {
  readonly root: Root;
  readonly container: HTMLElement;
  readonly hasClosed: () => void;
}

let open: OpenPreview | null = null;

/** Shows an attachment over the page of the browser build. */
export function openAttachmentPreview(previewed: AttachmentPreviewOptions): void {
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

function AttachmentPreview(previewed: AttachmentPreviewOptions & { readonly onClose: () => void }) {
  const { file, onDownload, onClose } = previewed;
  const closeButton = useFocusWhileOpen();
  useEscape(onClose);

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
        <PreviewedContent previewed={previewed} />
      </div>
    </div>
  );
}

/** The focus goes back where it was. Meanwhile the Tab key leads to nothing below. */
function useFocusWhileOpen(): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const former = document.activeElement;
    const windowBelow = document.getElementById('app');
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
