import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { QuickPreview } from './quick-preview';

const LETTER = fileURLToPath(new URL('fixtures/letter.docx', import.meta.url));

let folder: string;
let quickPreview: QuickPreview;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-preview-'));
  await mkdir(join(folder, 'files'));
  await copyFile(LETTER, join(folder, 'files', 'letter.docx'));
  await writeFile(join(folder, 'files', 'notes.md'), '# Größe');
  await writeFile(join(folder, 'files', 'long.txt'), 'ü'.repeat(2000));
  await writeFile(join(folder, 'config.json'), 'secret');
  quickPreview = new QuickPreview(folder);
});
afterAll(() => rm(folder, { recursive: true }));

const open = (name: string) =>
  quickPreview.open(join(folder, name), async () => Buffer.from('picture'));

it('gives the one attachment in the form that its kind needs', async () => {
  expect(await open('files/long.txt').previewFileAsString({ truncate: true })).toBe(
    'ü'.repeat(1000),
  );
  expect(await open('files/notes.md').previewFileAsBuffer()).toEqual(Buffer.from('# Größe'));
  expect(await open('files/notes.md').previewFileAsMarkdownHTML()).toBe('<h1>Größe</h1>\n');
  expect(await open('files/letter.docx').previewFileAsDocumentHTML()).toBe(
    '<p>Dear <strong>Ann</strong></p>',
  );
});

it.each(['config.json', 'files', 'files/../config.json', 'files-of-others/a'])(
  'reads nothing at %s',
  async name => {
    await expect(open(name).previewFileAsString()).rejects.toThrow(
      `Quick preview cannot access this directory: ${join(folder, name)}`,
    );
  },
);

it('writes once, and only where it was allowed to', async () => {
  const preview = open('files/notes.md');
  const output = join(folder, 'files', 'notes.png');
  const token = quickPreview.generateToken(output);
  expect(token).toMatch(/^[0-9a-f]{64}$/);
  await preview.finishCapture(token);
  expect(await readFile(output, 'utf8')).toBe('picture');
  const spent = 'Invalid or expired preview token';
  await expect(preview.finishWithData(token, Buffer.from('x'))).rejects.toThrow(spent);

  const outside = quickPreview.generateToken(join(folder, 'config.json'));
  await expect(preview.finishWithData(outside, Buffer.from('x'))).rejects.toThrow('cannot access');
  const withdrawn = quickPreview.generateToken(output);
  quickPreview.cleanupToken(withdrawn);
  await expect(preview.finishCapture(withdrawn)).rejects.toThrow(spent);
  expect(await readFile(join(folder, 'config.json'), 'utf8')).toBe('secret');
});
