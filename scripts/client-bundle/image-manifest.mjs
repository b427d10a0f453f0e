/** Lists the program's pictures, so that a window finds the variant that fits its display. */
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { iconPaths } from '../draw-icons.mjs';

export const imageManifest = staticFolder => ({
  name: 'image-manifest',
  setup(build) {
    build.onLoad({ filter: /app\/src\/environment\/image-manifest\.ts$/ }, async () => {
      const images = { ...iconPaths(), ...(await pathsByName(staticFolder)) };
      return { contents: `export const imageManifest = ${JSON.stringify(images)};`, loader: 'js' };
    });
  },
});

/** File name to path below the static folder. */
async function pathsByName(staticFolder) {
  const entries = await readdir(join(staticFolder, 'images'), {
    recursive: true,
    withFileTypes: true,
  }).catch(() => []);
  const files = entries.filter(entry => entry.isFile());
  return Object.fromEntries(
    files.map(({ name, parentPath }) => [
      name,
      relative(staticFolder, join(parentPath, name)).split(sep).join('/'),
    ]),
  );
}
