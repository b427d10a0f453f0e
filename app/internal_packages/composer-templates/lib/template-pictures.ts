import { ComposerSupport } from 'quenby-component-kit';
import { AttachmentStore, Platform, Utils, imageTypeForPreview, type File } from 'quenby-exports';

const { filesBridge } = Platform;

const PICTURE = /<img\b[^>]*?\ssrc="([^"]*)"[^>]*>/gi;
const CONTENT_ID = /^cid:(.*)/i;

/** So many arguments fit into one call. */
const CHUNK = 0x8000;

/** A picture of a template, as a file that a draft can get. */
interface TemplatePicture {
  readonly filePath: string;
  readonly contentId: string;
}

/** A draft's text with its pictures in it: a template is one file, and outlives the draft. */
export function withPicturesInside(html: string, files: readonly File[]): Promise<string> {
  return replacePictures(html, async (tag, source) => {
    const contentId = CONTENT_ID.exec(source)?.[1];
    if (contentId === undefined) return tag;
    const file = files.find(each => each.contentId === contentId);
    const address = file && (await addressWithin(file));
    return address ? tag.replace(source, () => address) : '';
  });
}

/**
 * The text as a draft has it, with its pictures beside it: many mail programs show none that stands in
 * the text itself.
 *
 * @param files what the draft has already
 */
export async function withPicturesBeside(html: string, files: readonly File[]) {
  const pictures: TemplatePicture[] = [];
  const text = await replacePictures(html, async (tag, source) => {
    const known = CONTENT_ID.exec(source)?.[1];
    // Templates used to keep no more than the names of their pictures.
    if (known !== undefined) return files.some(each => each.contentId === known) ? tag : '';
    const picture = ComposerSupport.pictureWithin(source);
    if (!picture) return tag;
    const contentId = Utils.generateContentId();
    pictures.push({ filePath: await filesBridge.pathOf(picture, picture.name), contentId });
    return tag.replace(source, () => `cid:${contentId}`);
  });
  return { text, pictures };
}

async function replacePictures(
  html: string,
  replace: (tag: string, source: string) => Promise<string>,
): Promise<string> {
  const replaced = await Promise.all(
    Array.from(html.matchAll(PICTURE), ([tag, source]) => replace(tag, source!)),
  );
  return html.replace(PICTURE, () => replaced.shift()!);
}

/** None for a picture that is not here, such as one that was never fetched. */
async function addressWithin(file: File): Promise<string | null> {
  try {
    const bytes = await filesBridge.read(AttachmentStore.pathForFile(file)!);
    let content = '';
    for (let start = 0; start < bytes.length; start += CHUNK) {
      content += String.fromCharCode(...bytes.subarray(start, start + CHUNK));
    }
    return `data:${imageTypeForPreview(file)};base64,${btoa(content)}`;
  } catch (error) {
    console.warn('[templates] A picture could not be read', error);
    return null;
  }
}
