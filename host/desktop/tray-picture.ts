import { readFileSync } from 'node:fs';
import { PNG } from 'pngjs';

/** A picture as the tray wants it: its size, and each pixel as alpha, red, green and blue. */
export type TrayPicture = readonly [width: number, height: number, pixels: Buffer];

/** Empty for a file that cannot be read: the icon must be there all the same. */
export function trayPictures(path: string | null): readonly TrayPicture[] {
  if (!path) return [];
  try {
    const { width, height, data } = PNG.sync.read(readFileSync(path));
    const pixels = Buffer.alloc(data.length);
    for (let offset = 0; offset < data.length; offset += 4) {
      pixels[offset] = data[offset + 3]!;
      data.copy(pixels, offset + 1, offset, offset + 3);
    }
    return [[width, height, pixels]];
  } catch {
    return [];
  }
}
