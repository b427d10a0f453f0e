import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { attachmentAsHTML } from './attachment-as-html';
import { QuickPreview } from './quick-preview';

const LETTER = fileURLToPath(new URL('fixtures/letter.docx', import.meta.url));

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-preview-'));
  await writeFile(join(folder, 'notes.md'), '# Größe');
});
afterAll(() => rm(folder, { recursive: true }));

it('makes a page of what windows cannot read', async () => {
  expect(await attachmentAsHTML(join(folder, 'notes.md'))).toBe('<h1>Größe</h1>\n');
  expect(await attachmentAsHTML(LETTER)).toBe('<p>Dear <strong>Ann</strong></p>');
});

it.each(['config.json', 'files', 'files/../config.json', 'files-of-others/a'])(
  'reads nothing at %s',
  async name => {
    const preview = new QuickPreview({ resourcePath: '/nowhere', configDirPath: folder });
    await expect(preview.asHTML(join(folder, name))).rejects.toThrow(
      `Quick preview cannot access this directory: ${join(folder, name)}`,
    );
  },
);
