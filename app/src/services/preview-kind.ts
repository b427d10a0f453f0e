import type { File } from '../flux/models/file';

/** Which attachments the browser build shows over its page, and how. */
export type PreviewKind = 'pdf' | 'image' | 'text' | 'message';

export const BROWSER_PREVIEW_MAX_BYTES = 25 * 1024 * 1024;

const IMAGE_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
};

const TEXT_EXTENSIONS = new Set(
  (
    'txt log md csv tsv json jsonp xml html htm css js jsx ts tsx py rb rs go java c cc cpp h m mm ' +
    'cs swift sql yml yaml ini conf sh patch diff tex ics vcf'
  ).split(' '),
);

type DescribedFile = Pick<File, 'filename' | 'size' | 'contentType'>;

/** The name decides, as it does when the file is opened elsewhere. Only without an ending does the type. */
export function browserPreviewKind(file?: DescribedFile | null): PreviewKind | null {
  if (!file || (file.size ?? 0) > BROWSER_PREVIEW_MAX_BYTES) return null;
  const extension = extensionOf(file);
  // Many are called what their subject is, dots included.
  if (extension === 'eml' || typeOf(file) === 'message/rfc822') return 'message';
  if (extension) {
    if (extension === 'pdf') return 'pdf';
    if (Object.hasOwn(IMAGE_TYPES, extension)) return 'image';
    return TEXT_EXTENSIONS.has(extension) ? 'text' : null;
  }
  const type = typeOf(file);
  if (type === 'application/pdf') return 'pdf';
  if (isImageType(type)) return 'image';
  return type === 'text/plain' ? 'text' : null;
}

/** Documents with headings and lists. In a browser there is nobody to do it. */
export function isMadeIntoPage(file: DescribedFile): boolean {
  return (
    ['docx', 'md'].includes(extensionOf(file)) && (file.size ?? 0) <= BROWSER_PREVIEW_MAX_BYTES
  );
}

export function imageTypeForPreview(file: DescribedFile): string {
  const extension = extensionOf(file);
  if (Object.hasOwn(IMAGE_TYPES, extension)) return IMAGE_TYPES[extension]!;
  const type = typeOf(file);
  return isImageType(type) ? type : 'application/octet-stream';
}

const isImageType = (type: string) => Object.values(IMAGE_TYPES).includes(type);

/** Empty for none. */
const extensionOf = ({ filename }: DescribedFile) =>
  /\.([^.]*)$/.exec(filename ?? '')?.[1]!.toLowerCase() ?? '';

const typeOf = ({ contentType }: DescribedFile) =>
  (contentType ?? '').split(';')[0]!.trim().toLowerCase();
