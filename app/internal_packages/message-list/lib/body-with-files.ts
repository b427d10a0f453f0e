import { AttachmentStore, MessageUtils, attachmentAddress, type File } from 'quenby-exports';

/** Stands where an inline picture belongs that cannot be shown. */
const TransparentPixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR4nGNikAQAACIAHF/uBd8AAAAASUVORK5CYII=';

const SpinnerImg =
  '<img alt="spinner.gif" src="quenby://message-list/assets/spinner.gif" style="-webkit-user-drag: none;">';

/** How far each file has come, by its id. Nothing for files that nobody is fetching. */
export type Downloads = Readonly<Record<string, { readonly state: string } | null | undefined>>;

const imageTag = () => /<img\b[^>]*>/gi;

/**
 * @param body cleaned HTML
 * @param addressOf where the document that the body goes into finds the file of an attachment
 */
export function bodyWithFiles(
  body: string,
  files: readonly File[],
  downloads: Downloads = {},
  addressOf: (place: string) => string = attachmentAddress,
): string {
  const pictures = files.filter(({ contentId }) => contentId);
  const filesByContentId = new Map(pictures.map(file => [file.contentId, file]));
  const withFile = (source: string, contentId: string) => {
    const place = AttachmentStore.pathForFile(filesByContentId.get(contentId));
    return place ? `src="${addressOf(place)}"` : source;
  };
  const isComing = (contentId: string) => {
    const download = downloads[filesByContentId.get(contentId)?.id ?? ''];
    return download && download.state !== 'finished';
  };
  return body
    .replace(imageTag(), tag => {
      const [, contentId = ''] = new RegExp(MessageUtils.cidRegexString).exec(tag) ?? [];
      return isComing(contentId) ? SpinnerImg : tag.replace(MessageUtils.cidRegex, withFile);
    })
    .replace(MessageUtils.cidRegex, `src="${TransparentPixel}"`);
}
