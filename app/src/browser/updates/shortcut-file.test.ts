/*
 * Writes shortcut files to disk and has the separate program lnkinfo read them, so the format is
 * judged by a reader that shares no code with the writer. The last test looks into the bytes
 * itself, for the block that carries the application's identity.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { shortcutFile } from './shortcut-file';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'quenby-shortcut-'))));
afterEach(() => rmSync(folder, { recursive: true }));

/** What another program finds in the file. */
function readBack(content: Buffer): Record<string, string> {
  const path = join(folder, 'Quenby.lnk');
  writeFileSync(path, content);
  // The target holds letters outside ASCII, which the output must keep for the comparison with the
  // original text.
  const env = { ...process.env, LC_ALL: 'C.UTF-8' };
  const lines = execFileSync('lnkinfo', [path], { encoding: 'utf8', env })
    // Newer ones double the backslashes, and give this member a paragraph of its own.
    .replaceAll('\\\\', '\\')
    .replace(/\((Environment variables location)\)\s*String/, '\n$1')
    .split('\n');
  // Cuts where a colon is followed by a space, so the colon in "C:\quenby.ico" does not split a
  // path. Lines without a value drop out.
  return Object.fromEntries(lines.map(line => line.trim().split(/\s*: /)).filter(row => row[1]));
}

const shortcut = {
  target: 'C:\\Users\\Jörg Łuk\\AppData\\Local\\quenby\\Update.exe',
  args: '--processStart quenby.exe',
  description: 'Quenby',
  appUserModelId: 'com.example.odd',
  toastActivatorClsid: '{01020304-0506-0708-090A-0B0C0D0E0F10}',
};

it('makes shortcuts that others can read', () => {
  const withIcon = readBack(shortcutFile({ ...shortcut, icon: 'C:\\quenby.ico' }));
  const expected = {
    'Local path': shortcut.target,
    'Environment variables location': shortcut.target,
    'Command line arguments': shortcut.args,
    Description: 'Quenby',
  };
  expect(withIcon).toMatchObject({ ...expected, 'Icon location': 'C:\\quenby.ico' });
  const plain = readBack(shortcutFile(shortcut));
  expect(plain).toMatchObject(expected);
  expect(plain).not.toHaveProperty('Icon location');
});

it('names the program whose notifications Windows shows', () => {
  const content = shortcutFile(shortcut);
  // These four bytes are 0xa0000009 with the lowest byte first. The block's size stands just
  // before them, and counts itself: 118 here.
  const start = content.indexOf(Buffer.from('090000a0', 'hex')) - 4;
  // The mark of the end follows the block: nobody would read what lies behind a wrong size.
  expect(start + content.readUInt32LE(start)).toBe(content.length - 4);
  const block = content.subarray(start);
  expect(block.toString('utf16le', block.indexOf('c\0o\0m\0'))).toMatch(/^com\.example\.odd\0/);
  // The first three groups are turned round, 01020304 to 04030201, and the rest keeps its order.
  expect(block.toString('hex')).toContain('0403020106050807090a0b0c0d0e0f10');
});
