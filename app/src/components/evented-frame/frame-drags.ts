import { hub } from '../../global/hub';
import { prepareFileForDrag } from '../../platform/dragged-file';
import { attachmentPath } from '../../services/attachment-address';
import { dragAttachment } from '../attachment-tiles/drag-attachment';

/** By itself the browser gives away the address of a picture, which leads to nothing outside of this program. */
export function dragPicturesAsFiles(inner: Document, signal: AbortSignal): void {
  inner.addEventListener(
    'mousedown',
    ({ target }) => {
      const path = pathOfPicture(target);
      if (path) prepareFileForDrag(path, path);
    },
    { signal },
  );
  inner.addEventListener(
    'dragstart',
    ({ target, dataTransfer }) => {
      const path = pathOfPicture(target);
      if (path) dragAttachment(dataTransfer!, path);
    },
    { signal },
  );
}

/** Only of what the person sees there: the message could name any file. */
function pathOfPicture(target: EventTarget | null): string | null {
  const { localName, naturalWidth, src } = target as HTMLImageElement;
  const path = localName === 'img' && naturalWidth > 0 ? attachmentPath(src) : null;
  return path && hub().AttachmentStore.isPathOfAttachment(path) ? path : null;
}
