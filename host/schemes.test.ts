/*
 * Builds a folder tree in the temporary directory, serves parts of it through one QuenbyScheme and
 * checks what comes back for `quenby:` addresses. `ask` turns an answer into status, content type
 * and decoded text, which the tables compare. The tree also holds files beside the served folders,
 * so that a path leading out of them would have something to find. All tests share the tree and
 * the scheme.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { attachmentFiles, folderFiles } from './folder-files';
import { QuenbyScheme } from './schemes';

let folder: string;
const scheme = new QuenbyScheme();

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'schemes-'));
  const files = {
    'packages/composer/icon.png': 'own icon',
    'built-in/composer/icon.png': 'shipped icon',
    'built-in/composer/Send.SVG': 'shipped drawing',
    'built-in/composer/notes': 'no kind',
    'packages-of-others/secret.txt': 'not for messages',
    'files/ab/50% off #1?.png': 'picture',
    'files/ab/logo.SVG': 'drawing',
    'config.json': '{}',
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  // `*` gets the hosts without a handler of their own, with the host in front of the path.
  // `packages` stands before `built-in`, hence the composer's own icon.
  scheme.serve('*', folderFiles([join(folder, 'packages'), join(folder, 'built-in')]));
  scheme.serve('attachment', attachmentFiles(join(folder, 'files')));
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * The type is undefined where the answer has no such header, as for `notes`. Image is the default
 * because attachments are refused as anything else.
 */
const ask = async (url: string, resourceType = 'Image') => {
  const { responseCode, responseHeaders, body } = await scheme.answer({ url, resourceType });
  const type = responseHeaders.find(({ name }) => name === 'Content-Type')?.value;
  return [responseCode, type, Buffer.from(body, 'base64').toString()];
};

describe('quenby: addresses', () => {
  it.each([
    ['quenby://composer/icon.png', 'image/png', 'own icon'], // hides the shipped one
    ['quenby://composer/Send.SVG', 'image/svg+xml', 'shipped drawing'],
    ['quenby://composer/notes', undefined, 'no kind'],
    ['quenby://attachment/ab/50%25%20off%20%231%3F.png', 'image/png', 'picture'],
  ])('%s is served as %s', async (url, type, text) => {
    expect(await ask(url)).toEqual([200, type, text]);
  });

  it.each([
    ['quenby://composer'], // a folder
    ['quenby://composer/missing.png'],
    ['quenby://../config.json'],
    ['quenby://composer/../../config.json'],
    ['quenby://../packages-of-others/secret.txt'], // begins like a served folder
    ['quenby://attachment/../config.json'],
    ['quenby://attachment/%2e%2e%2fconfig.json'],
    ['quenby://attachment/%E0%A4%A'],
    ['quenby://attachment/ab/logo.SVG'],
  ])('%s leads nowhere', async url => {
    expect(await ask(url)).toEqual([404, 'text/plain', 'Not Found']);
  });

  it('a picture that is still on its way is waited for, whatever was left before', async () => {
    for (let left = 0; left < 200; left++) void ask(`quenby://attachment/ab/${left}.png`);
    const answer = ask('quenby://attachment/ab/photo.png');
    // The question goes out before the file exists, so an immediate 404 would fail the test.
    setTimeout(() => void writeFile(join(folder, 'files/ab/photo.png'), 'photo'), 300);
    expect(await answer).toEqual([200, 'image/png', 'photo']);
  });

  it.each(['Document', 'Stylesheet', 'Script', 'XHR'])(
    'an attachment never arrives as %s',
    async resourceType => {
      const url = 'quenby://attachment/ab/50%25%20off%20%231%3F.png';
      // As an Image the same address gives 200 above; the resource type alone makes the
      // difference.
      expect((await ask(url, resourceType))[0]).toBe(404);
    },
  );
});
