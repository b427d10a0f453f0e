/** Puts the pictures of all emoji beside the pages. One set serves every system. */
import { copyFile, link, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { root } from './project.mjs';

const datasource = dirname(
  createRequire(import.meta.url).resolve('emoji-datasource-twitter/package.json'),
);
const pictures = join(datasource, 'img', 'twitter', '64');
const table = join(root, 'app/src/components/composer-editor/emoji-name-to-image-table.json');

export const EMOJI_LICENSE = `Emoji graphics by Twitter, Inc. and other contributors, licensed under CC-BY 4.0:
https://creativecommons.org/licenses/by/4.0/
`;

export async function copyEmoji(staticFolder) {
  const [folder, other] = ['twitter', 'apple'].map(name =>
    join(staticFolder, 'images', 'composer-emoji', name),
  );
  await Promise.all([folder, other].map(each => mkdir(each, { recursive: true })));
  const names = new Set(Object.values(JSON.parse(await readFile(table, 'utf8'))));
  await Promise.all([
    writeFile(join(folder, 'LICENSE'), EMOJI_LICENSE),
    ...[...names].map(async name => {
      await copyFile(join(pictures, name), join(folder, name));
      await link(join(folder, name), join(other, name));
    }),
  ]);
}
