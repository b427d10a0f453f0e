export interface PhotoBox {
  readonly maxWidth: number;
  readonly maxHeight: number;
}

interface PhotoSize {
  readonly width: number;
  readonly height: number;
}

/** Some programs need the size in numbers. Our own pictures carry theirs in their address. */
export function widthAndHeightForPhotoURL(
  photoURL: string | undefined,
  { maxWidth, maxHeight }: PhotoBox,
): PhotoSize | undefined {
  const query = new URLSearchParams(photoURL?.slice(photoURL.lastIndexOf('?') + 1));
  const width = Number(query.get('msw'));
  const height = Number(query.get('msh'));
  if (!(width > 0 && height > 0)) return undefined;
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}
