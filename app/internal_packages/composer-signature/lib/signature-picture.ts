/*
 * Reads a picture file and draws it again at a smaller size, as a PNG or a JPEG. The ending of the
 * name gives the type under which the bytes are loaded, and later the format of the result.
 * Between the two, the image passes through one canvas for each size that drawnSizes gives, and
 * the last canvas becomes the blob.
 */
import { Platform } from 'quenby-exports';
import { drawnSizes, type Size } from './picture-scaling';

/** As in the names of files, and what the web engine calls them. */
const TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  svg: 'image/svg+xml',
  tif: 'image/tiff',
  gif: 'image/gif',
  jpeg: 'image/jpeg',
};

export const PICTURE_EXTENSIONS = Object.keys(TYPES);

/**
 * These can have transparent parts, which JPEG cannot keep. Endings not listed here, such as tif,
 * come out as JPEG.
 */
const DRAWN_AS_PNG = ['png', 'gif', 'svg'];
const JPEG_QUALITY = 0.65;

export interface SmallPicture extends Size {
  readonly blob: Blob;
  readonly extension: 'png' | 'jpg';
}

/** Undefined for a file whose name is not that of a picture. */
export function pictureExtension(name: string): string | undefined {
  // 'Me.PNG' gives 'png'. The slice drops what stands before the first dot, so a file named just
  // 'png' has no ending.
  const ending = name.toLowerCase().split('.').slice(1).at(-1);
  return ending && Object.hasOwn(TYPES, ending) ? ending : undefined;
}

/** Small enough for mail. Null when the web engine cannot show the file. */
export async function smallPicture(path: string): Promise<SmallPicture | null> {
  // The caller must have checked the name with pictureExtension first.
  const ending = pictureExtension(path)!;
  const bytes = await Platform.filesBridge.read(path);
  const image = await loaded(new Blob([bytes as BlobPart], { type: TYPES[ending] }));
  if (!image) return null;

  let drawn: CanvasImageSource = image;
  let size: Size = { width: image.naturalWidth, height: image.naturalHeight };
  // Each canvas is drawn from the one before it. The loop assigns to the outer size, which
  // afterwards holds the final measurements that are returned. At least one size is needed, since
  // toBlob below exists on a canvas and not on an image.
  for (size of drawnSizes(size)) {
    const canvas = Object.assign(document.createElement('canvas'), size);
    canvas.getContext('2d')!.drawImage(drawn, 0, 0, size.width, size.height);
    drawn = canvas;
  }
  const isPNG = DRAWN_AS_PNG.includes(ending);
  const blob = await new Promise<Blob | null>(resolve =>
    (drawn as HTMLCanvasElement).toBlob(resolve, isPNG ? 'image/png' : 'image/jpeg', JPEG_QUALITY),
  );
  return blob && { ...size, blob, extension: isPNG ? 'png' : 'jpg' };
}

async function loaded(blob: Blob): Promise<HTMLImageElement | null> {
  const address = await new Promise<string>(resolve => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.readAsDataURL(blob);
  });
  const image = new Image();
  image.src = address;
  try {
    await image.decode();
  } catch {
    return null;
  }
  return image.naturalWidth > 0 && image.naturalHeight > 0 ? image : null;
}
