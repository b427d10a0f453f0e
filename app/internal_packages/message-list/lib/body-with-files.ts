import { AttachmentStore, MessageUtils, Utils, attachmentAddress, type File } from 'quenby-exports';

/** Stands where an inline picture belongs that cannot be shown. */
const TransparentPixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR4nGNikAQAACIAHF/uBd8AAAAASUVORK5CYII=';

const SpinnerImg =
  '<img alt="spinner.gif" src="quenby://message-list/assets/spinner.gif" style="-webkit-user-drag: none;">';

/** How far each file has come, by its id. Nothing for files that nobody is fetching. */
export type Downloads = Readonly<Record<string, { readonly state: string } | null | undefined>>;

/** @param addressOf where the document that the body goes into finds the file of an attachment */
export function bodyWithFiles(
  body: string,
  files: readonly File[],
  downloads: Downloads = {},
  addressOf: (place: string) => string = attachmentAddress,
): string {
  let merged = body;
  for (const file of files) {
    if (!file.contentId) continue;
    merged = merged.replace(imageTagOf(file.contentId), tag => {
      const download = downloads[file.id];
      if (download && download.state !== 'finished') return SpinnerImg;
      const place = AttachmentStore.pathForFile(file);
      return place ? tag.replace(`cid:${file.contentId}`, () => addressOf(place)) : tag;
    });
  }
  return merged.replace(MessageUtils.cidRegex, `src="${TransparentPixel}"`);
}

function imageTagOf(contentId: string): RegExp {
  return new RegExp(`<\\s*img[^>/]*src=['"]cid:${Utils.escapeRegExp(contentId)}['"][^>]*>`, 'gi');
}
