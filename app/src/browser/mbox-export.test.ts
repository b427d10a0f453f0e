/*
 * Tests the export of mail to an mbox file: appending staged messages, the text helpers, and
 * MboxExports, which runs a whole export from start to finish. Each test gets a fresh folder with
 * a staging directory and a worker file. The helpers stage numbered messages and build the text
 * expected for the same numbers, so a lost, repeated or misplaced message shows up as a
 * difference.
 */
import {
  appendFile,
  mkdir,
  mkdtemp,
  readFile,
  readdir,
  rename,
  rm,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { buildNodeProgram, type NodeProgram } from '../../../testing/node-program';
import { mboxFromLine, senderFromEml, transformEmlToMbox } from '../services/mbox-text';
import { appendStagedMessages, readMboxExportManifest } from './mbox-export';
import { MboxExports } from './mbox-exports';

let folder: string;
let staging: string;
let mbox: string;
let worker: NodeProgram;

beforeAll(async () => {
  worker = await buildNodeProgram('app/src/browser/mbox-export-worker.ts');
});
afterAll(() => worker.remove());

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-mbox-'));
  staging = join(folder, 'staging');
  mbox = join(folder, 'export.mbox');
  await mkdir(staging);
  // As a JSON string, the path keeps its backslashes on Windows.
  const program = `import(${JSON.stringify(worker.path)})`;
  await writeFile(join(folder, 'mbox-export-worker.js'), program);
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Padded so that order by name is order by number: unpadded, "10.eml" would come before "2.eml".
 */
const nameOf = (number: number) => `${String(number).padStart(6, '0')}.eml`;
async function stage(from: number, to: number) {
  for (let number = from; number <= to; number++) {
    const path = join(staging, nameOf(number));
    await writeFile(path, `From: <a@example.org>\r\n\r\n${number}`);
    // The time of the file ends up in the "From " line, so entry() can count on 1970.
    await utimes(path, 0, 0);
  }
}
const entry = (number: number) =>
  `From a@example.org Thu Jan  1 00:00:00 1970\nFrom: <a@example.org>\n\n${number}\n\n`;
const entries = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => entry(from + index)).join('');
const staged = async () => (await readdir(staging)).filter(name => name.endsWith('.eml'));

it('appends what is finished, and the rest at the end', async () => {
  expect(await appendStagedMessages(staging, mbox, 0)).toBe(0);
  const start = { version: 1, mboxBytes: 0, consumedCount: 0, lastConsumedName: '' };
  expect(await readMboxExportManifest(staging)).toEqual(start);

  await stage(1, 120);
  // The count is a total since the start, not a number for this call: 70 of 120 are taken and 50
  // remain. Asking for 70 again therefore takes nothing.
  expect(await appendStagedMessages(staging, mbox, 70)).toBe(50);
  expect(await readMboxExportManifest(staging)).toMatchObject({
    consumedCount: 70,
    lastConsumedName: nameOf(70),
  });
  expect(await appendStagedMessages(staging, mbox, 70)).toBe(50);
  expect(await appendStagedMessages(staging, mbox)).toBe(0);
  expect(await readFile(mbox, 'latin1')).toBe(entries(1, 120));
  expect(await staged()).toEqual([]);
});

it('goes on after a crash, without losing or repeating anything', async () => {
  await stage(1, 2);
  await appendStagedMessages(staging, mbox, 2);
  await stage(2, 4); // the second was to be removed when everything stopped
  // Stands for a write that was cut off. The manifest knows how many bytes were finished, so this
  // tail has to go, and the second message must not be added again.
  await appendFile(mbox, 'From half a mess');
  await appendStagedMessages(staging, mbox);
  expect(await readFile(mbox, 'latin1')).toBe(entries(1, 4));
});

it('stops when somebody else has changed its files', async () => {
  await stage(1, 2);
  await appendStagedMessages(staging, mbox, 1);
  // The first entry has 70 bytes, so the file is now shorter than the manifest says.
  await truncate(mbox, 10);
  await expect(appendStagedMessages(staging, mbox)).rejects.toThrow(
    /^The mbox file is shorter than the \d+ bytes already exported — it was moved or modified/,
  );
  await writeFile(join(staging, 'mbox-export-manifest.json'), '{"version":2}');
  const failure = `Unrecognized mbox export manifest in ${staging}`;
  await expect(appendStagedMessages(staging, mbox)).rejects.toThrow(failure);
});

it('cannot go on with a manifest that it may not read', async () => {
  // A directory in its place makes reading fail. That must not pass for a missing manifest, or the
  // export would begin again from nothing.
  await mkdir(join(staging, 'mbox-export-manifest.json'));
  await expect(readMboxExportManifest(staging)).rejects.toThrow('EISDIR');
});

it('keeps every byte, and tells messages apart from lines that look like their beginning', async () => {
  // These bytes are not valid UTF-8, so decoding and encoding them again would change them.
  const bytes = Buffer.from([0xff, 0x0a, 0xe4]);
  await writeFile(join(staging, '1.EML'), Buffer.concat([Buffer.from('\r\n'), bytes]));
  await appendStagedMessages(staging, mbox);
  const written = await readFile(mbox);
  // Skips the "From " line, whose date is that of the test run.
  expect(written.subarray(written.indexOf('\n') + 1)).toEqual(
    Buffer.from([0x0a, 0xff, 0x0a, 0xe4, 0x0a, 0x0a]),
  );
  // A line already quoted gets one more ">", so that taking one away restores the text. Small
  // letters, a leading space or a lone carriage return make no such line.
  expect(transformEmlToMbox('a\r\nFrom b\n>From c\nfrom d\n From e\rFrom f\n')).toBe(
    'a\n>From b\n>>From c\nfrom d\n From e\rFrom f\n',
  );
  expect(mboxFromLine('a@b', new Date('2024-03-07T09:05:03Z'))).toBe(
    'From a@b Thu Mar  7 09:05:03 2024\n',
  );
});

// An empty Return-Path is passed over, a folded header is joined, and an address in the body or
// the subject does not count.
it.each([
  ['Return-Path: <>\r\nFrom: Ann\r\n <ann@example.org>\r\n\r\nFrom: x@y', 'ann@example.org'],
  ['From: ann@example.org (Ann)\n\n', 'ann@example.org'],
  ['Subject: a@b\n\n', 'MAILER-DAEMON'],
])('finds in %j the sender %s', (raw, sender) => {
  expect(senderFromEml(raw)).toBe(sender);
});

// In the first pair the target does not belong to the staging directory; in the second, neither
// path has the form of an export.
it.each([
  ['/home/ann/mail.mbox.m1x2-abc123.partial', '/home/ann/.bashrc'],
  ['/home/ann/Documents', '/home/ann/Documents'],
])('moves nothing from %s to %s for a page', async (stagingDir, mboxPath) => {
  // This callback accepts any path, so the refusal has to come from the check of the paths
  // themselves.
  const exports = new MboxExports('/nowhere', path => path);
  await expect(exports.append(stagingDir, mboxPath, null)).rejects.toThrow('permission denied');
});

it('works beside files that the person has chosen, and beside no others', async () => {
  const exports = new MboxExports(folder, path => {
    throw new Error(`${path} was not chosen`);
  });
  await expect(exports.start(mbox)).rejects.toThrow('was not chosen');
});

it.each([
  // What was there before, how many messages come, whether all have come; what is there at the end.
  ['a new file', null, 2, true, 2, null],
  ['a file in the place of another', 'old', 2, true, 2, null],
  ['an empty file', null, 0, true, 0, null],
  ['the other file, if there is no mail', 'old', 0, true, 'old', null],
  ['the other file, if mail is missing', 'old', 2, false, 'old', 2],
])('leaves %s', async (_what, before, count, isWhole, inPlace, beside) => {
  if (before) await writeFile(mbox, before);
  const exports = new MboxExports(folder, path => path);
  // From here on, stage() writes into the directory that the export has made.
  staging = await exports.start(mbox);
  await stage(1, count);
  expect(await exports.isUnderWay(staging)).toBe(true);
  await exports.finish(staging, isWhole);

  const contentOf = (path: string) => readFile(path, 'utf8').catch(() => null);
  // A number stands for that many messages, so 0 is an empty file, while null means that there is
  // no file.
  const expected = (end: string | number | null) =>
    typeof end === 'number' ? entries(1, end) : end;
  expect(await contentOf(mbox)).toBe(expected(inPlace));
  expect(await contentOf(staging.replace('.partial', '.incomplete'))).toBe(expected(beside));
  expect(await exports.isUnderWay(staging)).toBe(false);
});

it('keeps the finished file when the program ended before it had tidied up', async () => {
  const exports = new MboxExports(folder, path => path);
  staging = await exports.start(mbox);
  await stage(1, 2);
  const working = staging.replace('.partial', '.incomplete');
  await exports.append(staging, working, null);
  // Does by hand the last move of finish(). Called afterwards, it finds the staging directory but
  // no working file, and must not put an empty file over the finished one.
  await rename(working, mbox);
  await exports.finish(staging, true);
  expect(await readFile(mbox, 'utf8')).toBe(entries(1, 2));
});

it('loses nothing when a window that was loaded again asks before the last request is done', async () => {
  const exports = new MboxExports(folder, path => path);
  staging = await exports.start(mbox);
  await stage(1, 300);
  const working = staging.replace('.partial', '.incomplete');
  // All four are sent at once. If they did not wait for each other, the two appends could write
  // the same messages twice; the second finish finds everything done.
  await Promise.all([
    exports.append(staging, working, 290),
    exports.append(staging, working, 290),
    exports.finish(staging, true),
    exports.finish(staging, true),
  ]);
  expect(await readFile(mbox, 'utf8')).toBe(entries(1, 300));
});

it('leaves nothing behind of an export that was called off', async () => {
  const exports = new MboxExports(folder, path => path);
  staging = await exports.start(mbox);
  await stage(1, 2);
  // One message is in the working file and one is still staged, so both places need clearing.
  await exports.append(staging, staging.replace('.partial', '.incomplete'), 1);
  await exports.discard(staging);
  expect((await readdir(folder)).filter(name => name.includes('.mbox'))).toEqual([]);
});
