import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';

const root = fileURLToPath(new URL('../../..', import.meta.url));

/** What they read has been cleaned, or is written by the person or by ourselves. */
const READERS_OF_CLEAN_TEXT = [
  'app/internal_packages/composer-signature/lib/signature-text.ts',
  'app/internal_packages/mcp-server/lib/tools/draft-text.ts',
  'app/src/components/composer-editor/own-colors.ts',
  'app/src/components/composer-editor/uneditable-html.ts',
  'app/src/components/document-page.tsx',
  'app/src/services/inline-styles.ts',
  'app/src/services/printing/laid-out-messages.ts',
  'app/src/services/quoted-html-transformer.ts',
];

const CALL = /\.parseFromString\(/;
/** A stranger's styles could end the window as soon as they are read, whether or not anything is shown. */
const HARMLESS_CALL = /\.parseFromString\(\s*(?:withUnreadStyles|harmlessMarkup)\(/g;

it('gives nobody a stranger’s HTML together with its styles', async () => {
  const folders = ['app/src', 'app/internal_packages', 'app/web'];
  const files = (
    await Promise.all(
      folders.map(async folder =>
        (await readdir(join(root, folder), { recursive: true })).map(name => join(folder, name)),
      ),
    )
  ).flat();
  const readers: string[] = [];
  for (const file of files.filter(name => /(?<!\.test)\.tsx?$/.test(name))) {
    const source = await readFile(join(root, file), 'utf8');
    if (CALL.test(source.replace(HARMLESS_CALL, ''))) readers.push(file);
  }
  expect(readers.sort()).toEqual(READERS_OF_CLEAN_TEXT);
});
