import type { File } from '../../flux/models/file';
import { generateContentId } from '../../flux/models/utils/temporary-ids';
import { hub } from '../../global/hub';
import {
  attachmentAddress,
  attachmentPath,
  isHostedAttachment,
} from '../../services/attachment-address';
import { withReadStyles, withUnreadStyles } from '../../services/unread-styles';
import { nameOfPasted } from './pasted-files';

/** Beside the copied text, which only names its pictures. */
const PICTURES_TYPE = 'application/x-quenby-pictures';

export type ReceivedPicture = string | globalThis.File | Promise<globalThis.File>;

/** Brings a picture, or the one at a path, into the draft whose text shows it by this id already. */
export type ReceivePicture = (picture: ReceivedPicture, contentId: string) => void;

type Files = readonly File[];
type CopiedPicture = [path: string, contentId: string];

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

/**
 * Text that was copied from a message or a word processor, with its pictures as a draft shows its own.
 *
 * @param receive absent where the text has no files beside it
 */
export function withOwnPictures(html: string, receive?: ReceivePicture): string {
  const page = new DOMParser().parseFromString(withUnreadStyles(html), 'text/html');
  let isChanged = false;
  for (const image of page.querySelectorAll('img')) {
    const address = image.getAttribute('src') ?? '';
    if (/^\s*file:/i.test(address)) {
      // Word names a file of its own. Its description, which nobody has written, would pass for text.
      image.remove();
      isChanged = true;
      continue;
    }
    if (isKeptByOtherPage(address)) {
      image.replaceWith(image.alt);
      isChanged = true;
      continue;
    }
    const picture = attachmentPath(address) ?? (receive && pictureAt(address));
    if (!picture) continue;
    isChanged = true;
    const contentId = generateContentId();
    image.setAttribute('src', `cid:${contentId}`);
    receive?.(picture, contentId);
  }
  return isChanged ? withReadStyles(page.documentElement.outerHTML) : html;
}

/** Nobody else can read it there, and the letter would show a broken picture. */
function isKeptByOtherPage(address: string): boolean {
  return address.startsWith('blob:') && new URL(address).origin !== location.origin;
}

function pictureAt(address: string): ReceivedPicture | null {
  return isHostedAttachment(address) ? readPicture(address) : pictureWithin(address);
}

/** Whoever got such an address could read the person's other attachments with it for a while. */
async function readPicture(address: string): Promise<globalThis.File> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`A copied picture could not be read: HTTP ${response.status}`);
  const content = await response.blob();
  return new globalThis.File([content], nameOfPasted(content.type), { type: content.type });
}

const PICTURE_WITHIN_ADDRESS = /^data:(image\/(?:png|jpeg|gif|webp|bmp));base64,/i;

/** Many mail programs show no picture whose content stands in its address. */
export function pictureWithin(address: string): globalThis.File | null {
  const [start, type] = PICTURE_WITHIN_ADDRESS.exec(address) ?? [];
  if (!start || !type) return null;
  try {
    const content = atob(decodeURIComponent(address.slice(start.length)));
    const bytes = Uint8Array.from(content, character => character.charCodeAt(0));
    return new globalThis.File([bytes], nameOfPasted(type.toLowerCase()), { type });
  } catch {
    return null;
  }
}
