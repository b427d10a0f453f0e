import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { describe, expect, it } from 'vitest';
import { ObjectIds } from '../ids';
import type { FileJSON } from '../model-json';
import { readHeaders } from './message-headers';
import { readRawMessage } from './raw-message';

const OWNER = { ids: new ObjectIds('ann@example.org'), accountId: 'a1', messageId: 'm1' };
const FIXTURES = new URL('fixtures/', import.meta.url);
/** Some sixty broken messages that come with Debian's libpython3.11-testsuite. */
const PYTHON_MAIL = '/usr/lib/python3.11/test/test_email/data/';

/** Reads a message as it comes from a slow line, a few bytes at a time. */
async function read(message: Buffer, step = 100) {
  const files = new Map<string, string>();
  const save = async ({ filename }: FileJSON, content: Readable) => {
    files.set(filename, (await buffer(content)).toString());
  };
  const pieces = [];
  for (let i = 0; i < message.length; i += step) pieces.push(message.subarray(i, i + step));
  const raw = await readRawMessage(Readable.from(pieces), OWNER, save);
  return { ...raw, saved: Object.fromEntries(files) };
}

const fixture = (name: string) => readFileSync(new URL(`${name}.eml`, FIXTURES));

describe('readRawMessage', () => {
  it.each([
    ['no-end-boundary', '<p>The <b>text</b> of the message.</p>', { 'report.pdf': '%PDF-1.4\n' }],
    ['no-boundary-named', '--somewhere\nContent-Type: text/plain\n\nStill readable.\n', {}],
    ['charset-utf8-as-ascii', 'Schöne Grüße aus Zürich, 5 €\n', {}],
    ['charset-latin1-as-utf8', 'Schöne Grüße aus Zürich, 5 €\n', {}],
    ['charset-in-html', expect.stringContaining('<body>Привет, мир</body>'), {}],
    ['charset-japanese', 'こんにちは、世界\n', {}],
    [
      'flowed',
      'This paragraph was broken only to fit the line.\n\n> And this one was quoted.\n> This is no quote.\n-- \nAnn\n',
      {},
    ],
    ['encodings-broken', '100=% sure=, über all ', { 'über.bin': 'abcdefghi' }],
    [
      'failed-delivery',
      'Your message could not be delivered.',
      {
        'attachment.txt': expect.stringContaining('Status: 5.1.1'),
        'Lunch.eml': expect.stringContaining('Shall we?'),
      },
    ],
    [
      'attached-mails',
      'See below.',
      {
        'Reklamation Müller.eml': expect.stringMatching(/^From: Bob[^]*Broken again\.$/),
        'named.eml': expect.stringContaining('Another'),
        'First of two.eml': expect.stringContaining('Text'),
        'message.eml': expect.stringContaining('Without a subject'),
      },
    ],
    ['header-only', '', {}],
    ['no-header', 'Just a text.\n', {}],
    ['binary', 'beforeafterÿþ\n--€\n', {}],
  ])('reads the text and the files of %s', async (name, body, files) => {
    const { text, saved } = await read(fixture(name));
    expect(text.body).toEqual(body);
    expect(saved).toEqual(files);
  });

  it('shows a picture where the sender put it', async () => {
    const { text, structure } = await read(fixture('picture-between-texts'));
    const [{ json }] = structure.files;
    expect(json).toMatchObject({ filename: 'view.png', size: 8, contentId: json.id });
    expect(text.plaintext).toBe(false);
    expect(text.body.split(`src="cid:${json.id}"`)).toEqual([
      expect.stringContaining('Look at &lt;this&gt;:'),
      expect.stringContaining("Nice, isn't it?"),
    ]);
    expect(text.snippet).toBe("Look at <this>:\nNice, isn't it?");
  });

  it.each([
    [
      'On 3 May 2026 at 8:54 Ben <ben@example.org>\nwrote:\n> Lunch?\n>\n> Ben\n\nGladly.',
      'Gladly.',
    ],
    ['> Lunch?\nYes.\n> When?\nAt 1.', 'Yes.\n> When?\nAt 1.'],
    ['Gladly, see you at 1.\n> Lunch?', 'Gladly, see you at 1.\n> Lunch?'],
    ['> Lunch?\n', '> Lunch?'],
  ])('begins the preview of %j with what the sender wrote', async (body, snippet) => {
    const { text } = await read(Buffer.from(`Subject: Lunch\n\n${body}`));
    expect(text.snippet).toBe(snippet);
  });

  it('finds the text below a hundred levels', async () => {
    const levels = Array.from({ length: 100 }, (_, level) => level);
    const open = levels.map(
      n => `Content-Type: multipart/mixed; boundary=b${n}.\r\n\r\n--b${n}.\r\n`,
    );
    const { text } = await read(Buffer.from(`${open.join('')}\r\nDeep down`), 4096);
    expect(text.body).toBe('Deep down');
  });

  it('cuts a text without end, and does not wait for one who takes no files', async () => {
    const line = Buffer.from(`${'x'.repeat(998)}\r\n`);
    const message = (type: string) => [
      Buffer.from(`Content-Type: ${type}\r\n\r\n`),
      ...Array.from({ length: 30_000 }, () => line),
    ];
    const { text } = await readRawMessage(Readable.from(message('text/plain')), OWNER);
    expect(text.body).toHaveLength(4_000_000);
    const refuse = () => Promise.resolve();
    const { structure } = await readRawMessage(Readable.from(message('a/b')), OWNER, refuse);
    expect(structure.files[0].json.size).toBe(30_000_000);
  });

  it('passes on that the connection or the disk failed', async () => {
    async function* brokenOff() {
      yield fixture('no-end-boundary').subarray(0, -4);
      throw new Error('connection lost');
    }
    let ending: Promise<unknown> | undefined;
    const save = (_file: FileJSON, content: Readable) => {
      ending = expect(buffer(content)).rejects.toThrow('connection lost');
      return ending.then(() => undefined);
    };
    await expect(readRawMessage(Readable.from(brokenOff()), OWNER, save)).rejects.toThrow(
      'connection lost',
    );
    await ending;
    const full = () => Promise.reject(new Error('disk full'));
    await expect(readRawMessage(fixture('no-end-boundary'), OWNER, full)).rejects.toThrow(
      'disk full',
    );
  });

  const collections = [
    { name: 'our own', folder: FIXTURES.pathname },
    { name: 'the Debian package libpython3.11-testsuite', folder: PYTHON_MAIL },
  ];
  for (const { name: collection, folder } of collections) {
    const isThere = existsSync(folder);
    const title = `reads every broken message of ${collection}, whole or cut anywhere`;
    it.skipIf(!isThere)(isThere ? title : `${title} (skipped: not installed)`, async () => {
      const names = readdirSync(folder).filter(name => /\.(?:eml|txt)$/.test(name));
      expect(names.length).toBeGreaterThan(10);
      for (const name of names) {
        const message = readFileSync(`${folder}/${name}`);
        for (let end = message.length; end > 0; end -= Math.ceil(message.length / 7)) {
          const raw = await read(message.subarray(0, end), 1 + (end % 64));
          const headers = readHeaders(raw.header, { time: 1e9, size: end });
          expect(headers.hMsgId, name).not.toBe('');
          expect(raw.text.snippet.length, name).toBeLessThanOrEqual(400);
        }
      }
    });
  }
});
