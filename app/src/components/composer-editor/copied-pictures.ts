import type { File } from '../../flux/models/file';
import { generateContentId } from '../../flux/models/utils/temporary-ids';
import { hub } from '../../global/hub';
import { attachmentAddress, attachmentPath } from '../../services/attachment-address';

/** Beside the copied text, which only names its pictures. */
const PICTURES_TYPE = 'application/x-quenby-pictures';

/** Brings a picture into the draft whose text shows it by this id already. */
export type ReceivePicture = (path: string, contentId: string) => void;

type Files = readonly File[];
type CopiedPicture = Parameters<ReceivePicture>;

/** Notes where the pictures of a copied text lie: another draft has none of these files. */
export function notePictures(data: DataTransfer, copied: string, files: Files = []): void {
  const pictures = files.flatMap(file => {
    const { contentId } = file;
    const path = contentId && copied.includes(contentId) && hub().AttachmentStore.pathForFile(file);
    return path ? [[path, contentId]] : [];
  });
  if (pictures.length > 0) data.setData(PICTURES_TYPE, JSON.stringify(pictures));
}

/** @param files what the draft has already */
export function bringPictures(
  data: DataTransfer,
  receive: ReceivePicture,
  files: Files = [],
): void {
  const pictures: CopiedPicture[] = JSON.parse(data.getData(PICTURES_TYPE) || '[]');
  for (const [path, contentId] of pictures) {
    if (!files.some(file => file.contentId === contentId)) receive(path, contentId);
  }
}

const PICTURE_OF_DRAFT = /(<img\b[^>]*?\ssrc=")cid:([^"]+)/gi;

/** Tables name the draft's pictures as other mail programs find them, where a window sees none. */
export function withPicturesOf(html: string, files: Files = []): string {
  return html.replace(PICTURE_OF_DRAFT, (tag, start: string, contentId: string) => {
    const file = files.find(each => each.contentId === contentId);
    const place = file && hub().AttachmentStore.pathForFile(file);
    return place ? start + attachmentAddress(place) : tag;
  });
}

/** Text that was copied from a message, with its pictures as a draft shows its own. */
export function withOwnPictures(html: string, receive: ReceivePicture): string {
  const page = new DOMParser().parseFromString(html, 'text/html');
  let hasPictures = false;
  for (const image of page.querySelectorAll('img')) {
    const path = attachmentPath(image.getAttribute('src') ?? '');
    if (!path) continue;
    hasPictures = true;
    const contentId = generateContentId();
    image.setAttribute('src', `cid:${contentId}`);
    receive(path, contentId);
  }
  return hasPictures ? page.documentElement.outerHTML : html;
}
