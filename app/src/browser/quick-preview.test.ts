/*
 * Exercises QuickPreview against a real temporary folder, in which files is the cache that
 * previews may read and config.json lies just outside it. The channel functions are called
 * directly, with fakes for the picture and the save dialog. The conversion to HTML is tested
 * without its worker, which is why the resource path need not exist.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { attachmentAsHTML } from './attachment-as-html';
import { QuickPreview } from './quick-preview';

const LETTER = fileURLToPath(new URL('fixtures/letter.docx', import.meta.url));

/**
 * Shared by all tests in this file, so what one of them writes stays for the next until afterAll
 * removes it.
 */
let folder: string;
let quickPreview: QuickPreview;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-preview-'));
  await mkdir(join(folder, 'files'));
  await writeFile(join(folder, 'files', 'notes.md'), '# Größe');
  await writeFile(join(folder, 'files', 'long.txt'), 'ü'.repeat(2000));
  await writeFile(join(folder, 'config.json'), 'secret');
  quickPreview = new QuickPreview({ resourcePath: '/nowhere', configDirPath: folder });
});
afterAll(() => rm(folder, { recursive: true }));

const open = (name: string) =>
  quickPreview.answersFor(join(folder, name), {
    capture: async () => Buffer.from('picture'),
    // The name unwanted stands for a cancelled dialog; other names are accepted and land directly
    // in the folder, outside the cache.
    choosePath: async offered => (offered === 'unwanted' ? undefined : join(folder, offered)),
  });

it('gives the one attachment, or its beginning', async () => {
  const text = open('files/long.txt');
  // The cut counts characters, not bytes: ü takes two bytes in UTF-8, so the file has 4000 bytes
  // and the result 2000.
  expect(await text['quickpreview:previewFileAsString']({ truncate: true })).toBe('ü'.repeat(1000));
  const bytes = await open('files/notes.md')['quickpreview:previewFileAsBuffer']();
  expect(bytes).toEqual(Buffer.from('# Größe'));
});

it('makes a page of what windows cannot read', async () => {
  expect(await attachmentAsHTML(join(folder, 'files', 'notes.md'))).toBe('<h1>Größe</h1>\n');
  expect(await attachmentAsHTML(LETTER)).toBe('<p>Dear <strong>Ann</strong></p>');
});

// The cache folder itself is refused as well, since a path must go on after its separator. That
// separator also keeps out files-of-others, which merely begins with the same letters.
it.each(['config.json', 'files', 'files/../config.json', 'files-of-others/a'])(
  'reads nothing at %s',
  async name => {
    await expect(open(name)['quickpreview:previewFileAsString']()).rejects.toThrow(
      `Quick preview cannot access this directory: ${join(folder, name)}`,
    );
  },
);

it('saves what lies in the attachment where the person chooses', async () => {
  const save = open('files/notes.md')['quickpreview:saveFile'];
  // The offered name is reduced to invoice.pdf, so the folders in it have no say in where the file
  // goes.
  await save('../files/invoice.pdf', Buffer.from('%PDF'));
  expect(await readFile(join(folder, 'invoice.pdf'), 'utf8')).toBe('%PDF');
  await save('unwanted', Buffer.from('x'));
  await expect(readFile(join(folder, 'unwanted'))).rejects.toThrow();
});

it('writes once, and only where it was allowed to', async () => {
  const preview = open('files/notes.md');
  const finishCapture = preview['quickpreview:finishCapture'];
  const finishWithData = preview['quickpreview:finishWithData'];
  const output = join(folder, 'files', 'notes.png');
  const token = quickPreview.generateToken(output);
  // 32 random bytes, written as two hex digits each.
  expect(token).toMatch(/^[0-9a-f]{64}$/);
  await finishCapture(token);
  expect(await readFile(output, 'utf8')).toBe('picture');
  const spent = 'Invalid or expired preview token';
  // The capture has used up the token, so the other way of finishing cannot use it again.
  await expect(finishWithData(token, Buffer.from('x'))).rejects.toThrow(spent);

  // A token is given for any path; whether it lies in the cache is checked when the token is
  // spent.
  const outside = quickPreview.generateToken(join(folder, 'config.json'));
  await expect(finishWithData(outside, Buffer.from('x'))).rejects.toThrow('cannot access');
  const withdrawn = quickPreview.generateToken(output);
  quickPreview.cleanupToken(withdrawn);
  await expect(finishCapture(withdrawn)).rejects.toThrow(spent);
  expect(await readFile(join(folder, 'config.json'), 'utf8')).toBe('secret');
});
