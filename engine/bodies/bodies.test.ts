import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { File } from '../../app/src/flux/models/file';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { clientDraft } from '../../testing/client-draft';
import { annId, ready, recipients, stored } from '../../testing/sending';
import type { FileJSON, FolderJSON, MessageJSON, PrintedMessageKeys } from '../model-json';
import { cachedFilePath } from './cached-files';

const bed = new EngineBed();
// More than is fetched at once.
const large = Buffer.alloc(4_500_000, 'large file ');

// Old enough not to be fetched ahead.
const message = `From: ben@example.org
Date: Mon, 03 Feb 2020 10:00:00 +0000
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=part

--part
Content-Type: text/html

<img src="cid:dot@here">
--part
Content-Type: image/png; name=dot.png
Content-ID: <dot@here>
Content-Disposition: inline

a dot
--part
Content-Disposition: attachment; filename="../../escape.bin"
Content-Transfer-Encoding: base64

${large.toString('base64').replace(/.{76}/g, '$&\n')}
--part
Content-Disposition: attachment; filename=map.txt

Turn left
--part--
`;

it('brings pictures with the text that shows them, and files after it, the small ones first', async () => {
  bed.server.deliver('ann@example.org', message.replaceAll('\n', '\r\n'));
  const engine = await bed.start();
  const { id } = await engine.waitForObject<MessageJSON>('Message');

  engine.send({ type: 'need-bodies', ids: [id] });
  const { body, files } = await engine.waitForObject<MessageJSON & PrintedMessageKeys>(
    'Message',
    answer => answer.body !== undefined,
  );
  expect(body).toContain('cid:dot@here');
  const [dot, attachment, map] = files;
  expect(await readFile(cachedFilePath(bed.configDir, dot), 'utf8')).toBe('a dot');

  const path = join(
    bed.configDir,
    'files',
    attachment.id.slice(0, 2),
    attachment.id.slice(2, 4),
    attachment.id,
    '..-..-escape.bin',
  );
  const content = () => readFile(path).catch(() => Buffer.alloc(0));
  await expect.poll(async () => large.equals(await content()), { timeout: 9000 }).toBe(true);
  const sizes = () => bed.stored<MessageJSON>('Message')[0]!.files.map(({ size }) => size);
  await expect.poll(sizes, { timeout: 9000 }).toEqual([5, large.length, 9]);

  // All that a power cut may leave of a file.
  await writeFile(path, '');
  await rm(cachedFilePath(bed.configDir, map));
  const folder = await engine.waitForObject<FolderJSON>('Folder', ({ role }) => role === 'trash');
  // Whoever saves a large file need not wait with the rest of their mail.
  bed.server.imap.network.down.bytesPerSecond = 4_000_000;
  engine.send({ type: 'need-bodies', ids: [id] });
  await expect.poll(() => existsSync(`${path}.unfinished`)).toBe(true);
  expect(existsSync(cachedFilePath(bed.configDir, map))).toBe(true);
  await engine.perform('ChangeFolderTask', { messageIds: [id], folder });
  await expect.poll(async () => large.equals(await content()), { timeout: 30_000 }).toBe(true);
}, 60_000);

const busyWith: Readonly<Record<string, (engine: TestEngine) => Promise<void>>> = {
  async 'a large message goes up'(engine) {
    const { imap, smtp } = bed.server;
    let isGoingUp = false;
    imap.network.beforeCommand = text => (isGoingUp ||= text.includes('APPEND'));
    smtp.beforeAnswer = () => void (imap.network.up.bytesPerSecond = 100_000);
    const photos = clientDraft(annId, { body: 'photo '.repeat(400_000) });
    engine.queue('SendDraftTask', { draft: photos });
    await expect.poll(() => isGoingUp, { timeout: 20_000 }).toBe(true);
  },
  async 'a large file comes'(engine) {
    bed.server.deliver('ann@example.org', message.replaceAll('\n', '\r\n'));
    const { id } = await engine.waitForObject<MessageJSON>('Message');
    bed.server.imap.network.down.bytesPerSecond = 300_000;
    engine.send({ type: 'need-bodies', ids: [id] });
    const { files } = await engine.waitForObject<MessageJSON>(
      'Message',
      ({ files }) => files.length > 1,
    );
    const path = `${cachedFilePath(bed.configDir, files[1])}.unfinished`;
    await expect.poll(() => existsSync(path), { timeout: 9000 }).toBe(true);
  },
};

it.each(Object.keys(busyWith))(
  'brings the attachment that somebody opens while %s',
  async name => {
    const engine = await ready(bed);
    await busyWith[name]!(engine);
    const headers = ['MIME-Version: 1.0', 'Content-Disposition: attachment; filename=map.txt'];
    bed.server.deliver('ann@example.org', letter('Map', { headers, text: 'Turn left' }));
    const { id, files } = await engine.waitForObject<MessageJSON>(
      'Message',
      ({ subject, files }) => subject === 'Map' && files.length > 0,
    );
    engine.send({ type: 'need-bodies', ids: [id] });
    const content = () => readFile(cachedFilePath(bed.configDir, files[0]), 'utf8').catch(() => '');
    await expect.poll(content, { timeout: 6000 }).toContain('Turn left');
  },
  40_000,
);

it('brings the files of an open message before those of newer mail', async () => {
  const { network } = bed.server.imap;
  const headers = ['MIME-Version: 1.0', 'Content-Disposition: attachment; filename=photo.jpg'];
  for (const subject of ['Beach', 'Hills', 'Lake', 'Town', 'Woods']) {
    const photo = letter(subject, { headers, text: `${subject} `.repeat(200_000) });
    bed.server.deliver('ann@example.org', photo);
  }
  network.down.bytesPerSecond = 1_000_000;
  const engine = await bed.start();
  const hasCome = ({ files: [photo] }: MessageJSON) =>
    !!photo && existsSync(cachedFilePath(bed.configDir, photo));
  const come = () => stored(bed).filter(hasCome);
  await expect.poll(() => come().length, { timeout: 20_000 }).toBe(1);
  const idOf = (name: string) => stored(bed).find(({ subject }) => subject === name)!.id;
  // What was opened last comes first.
  engine.send({ type: 'need-files', ids: [idOf('Hills'), idOf('Beach')] });
  const names = () => come().map(({ subject }) => subject);
  await expect.poll(names, { timeout: 20_000 }).toContain('Beach');
  expect(names()).not.toContain('Hills');
}, 60_000);

function letterWithFiles(subject: string, names: readonly string[], words: number): string {
  const parts = names.flatMap(name => [
    ...['--part', `Content-Disposition: attachment; filename=${name}.jpg`, ''],
    `${name} `.repeat(words),
  ]);
  const headers = ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=part'];
  return letter(subject, { headers, text: [...parts, '--part--', ''].join('\r\n') });
}

it('goes on at once with a file to which somebody comes back', async () => {
  const photos = ['beach', 'hills', 'lake', 'town', 'woods'];
  for (const text of [
    letterWithFiles('Trip', photos, 250_000),
    letterWithFiles('Film', ['film'], 800_000),
  ]) {
    bed.server.deliver('ann@example.org', text);
  }
  bed.server.imap.network.down.bytesPerSecond = 1_000_000;
  const engine = await bed.start();
  const named = (name: string) => stored(bed).find(({ subject }) => subject === name);
  const come = (name: string) =>
    named(name)!.files.filter(file => existsSync(cachedFilePath(bed.configDir, file))).length;
  const patience = { timeout: 20_000 };
  await expect.poll(() => named('Film')?.files.length, patience).toBe(1);
  await expect.poll(() => named('Trip')?.files.length, patience).toBe(5);
  const open = (name: string) => engine.send({ type: 'need-files', ids: [named(name)!.id] });
  open('Film');
  await pause(1000);
  open('Trip');
  await expect.poll(() => come('Trip'), patience).toBe(1);
  open('Film');
  await expect.poll(() => come('Film'), patience).toBe(1);
  expect(come('Trip')).toBeLessThan(4);
}, 60_000);

it('brings a file that was clicked on before the others of its message', async () => {
  const names = ['beach', 'hills', 'lake', 'town', 'woods'];
  bed.server.deliver('ann@example.org', letterWithFiles('Photos', names, 250_000));
  bed.server.imap.network.down.bytesPerSecond = 1_000_000;
  const engine = await bed.start();
  const files = () => stored(bed)[0]?.files ?? [];
  const isHere = (file: FileJSON) => existsSync(cachedFilePath(bed.configDir, file));
  const come = () => files().filter(isHere).length;
  await expect.poll(come, { timeout: 20_000 }).toBe(1);
  const [clicked] = files().toSorted((a, b) => b.size - a.size);
  const ids = [stored(bed)[0]!.id];
  engine.send({ type: 'need-files', ids, clickedId: clicked!.id });
  engine.send({ type: 'need-bodies', ids }); // as does each look at the conversation
  await expect.poll(() => isHere(clicked!), { timeout: 20_000 }).toBe(true);
  expect(come()).toBe(2);
}, 60_000);

it('brings the large files of a new mailbox as soon as all of it can be searched', async () => {
  const sentAt = (hour: number) => `Date: ${new Date(Date.now() - hour * 3_600_000).toUTCString()}`;
  const type = ['MIME-Version: 1.0', 'Content-Disposition: attachment; filename=photo.jpg'];
  const photo = letter('Beach', { headers: [sentAt(2), ...type], text: 'Beach '.repeat(50_000) });
  bed.server.deliver('ann@example.org', photo);
  for (let i = 0; i < 400; i++) {
    bed.server.deliver('ann@example.org', letter(`Plan ${i}`, { headers: [sentAt(1)] }));
  }
  await bed.start();
  const file = () => stored(bed).find(({ subject }) => subject === 'Beach')?.files[0];
  const hasCome = () => !!file() && existsSync(cachedFilePath(bed.configDir, file()!));
  // Much later, it would come in any case.
  await expect.poll(hasCome, { timeout: 15_000 }).toBe(true);
}, 60_000);

it('sends on the files of a message that is archived meanwhile', async () => {
  const engine = await ready(bed);
  await busyWith['a large file comes']!(engine);
  const [{ id, files }] = stored(bed);
  engine.queue('SendDraftTask', { draft: { ...clientDraft(annId), files: files.slice(1, 2) } });
  const { network } = bed.server.imap;
  network.latency = 300;
  network.down.bytesPerSecond = 3_000_000;
  const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'trash');
  await engine.perform('ChangeFolderTask', { messageIds: [id], folder });
  await expect.poll(() => recipients(bed), { timeout: 20_000 }).toEqual([['ben@example.org']]);
}, 40_000);

it('brings back the file that was attached here to a sent message', async () => {
  const engine = await ready(bed);
  const file = { id: 'local-12345678-abcd', filename: 'menu.txt', size: 4, __cls: 'File' };
  const path = cachedFilePath(bed.configDir, file as FileJSON);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, 'menu');
  const draft = clientDraft(annId, { files: [new File(file)] });
  expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
  await expect.poll(() => bed.onServer('Sent'), { timeout: 20_000 }).toHaveLength(1);
  await rm(path);
  const { id } = stored(bed).find(({ hMsgId }) => hMsgId === draft['hMsgId'])!;
  const isHere = () => {
    engine.send({ type: 'need-files', ids: [id], clickedId: file.id });
    return existsSync(path);
  };
  await expect.poll(isHere, { timeout: 20_000 }).toBe(true);
}, 60_000);

it('shows the beginning of a text that nobody would read to its end', async () => {
  const text = 'A line of a log file.\r\n'.repeat(1_200_000);
  bed.server.deliver('ann@example.org', letter('Log', { text }));
  const engine = await bed.start();
  const { id } = await engine.waitForObject<MessageJSON>('Message');
  engine.send({ type: 'need-bodies', ids: [id] });
  const { body } = await engine.waitForObject<MessageJSON & PrintedMessageKeys>(
    'Message',
    answer => answer.body !== undefined,
    40_000,
  );
  expect(body).toHaveLength(4_000_000);
}, 60_000);

it('lets the search find what was moved while its text was on the way', async () => {
  for (let i = 0; i < 20; i++) {
    bed.server.deliver('ann@example.org', letter(`Plan ${i}`, { text: `word${i}` }), 'Projects');
  }
  const { network } = bed.server.imap;
  await bed.otherProgram(async program => {
    await program.mailboxOpen('Projects');
    network.latency = 300;
    const engine = await bed.start();
    const listed = () => bed.stored<MessageJSON>('Message').length;
    await expect.poll(listed, { timeout: 30_000 }).toBe(20);
    await program.messageMove('1:*', 'Archive');
    engine.send({ type: 'wake-workers' });
  });
  network.latency = 0;
  const database = new Sqlite(join(bed.configDir, 'larchfield.db'), { readonly: true });
  const found = database.prepare("SELECT * FROM ThreadSearch WHERE ThreadSearch MATCH 'word7'");
  await expect.poll(() => found.all(), { timeout: 20_000 }).toHaveLength(1);
  database.close();
}, 90_000);

it('reads once more what a former version has stored, and shows the old text until then', async () => {
  const parts = ['See below', 'Content-Type: application/pdf\r\nContent-ID: <a@home>\r\n\r\nPDF'];
  const ticket = letter('Ticket', {
    headers: [
      `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
      'MIME-Version: 1.0',
      'Content-Type: multipart/related; boundary=b',
    ],
    text: `--b\r\n\r\n${parts.join('\r\n--b\r\n')}\r\n--b--`,
  });
  bed.server.deliver('ann@example.org', ticket);
  const former = await bed.start();
  await former.waitForObject('Message');
  const database = new Sqlite(join(bed.configDir, 'larchfield.db'), { timeout: 10_000 });
  const all = (sql: string) => database.prepare(sql).all();
  const isRead = () => all('SELECT * FROM MessageBody, EngineSearchRow').length === 1;
  await expect.poll(isRead, { timeout: 20_000 }).toBe(true);
  await former.kill();
  database.exec(`
    UPDATE Message SET data = json_set(data, '$.files[0].contentId', 'a@home');
    INSERT OR REPLACE INTO EngineUnsearched SELECT accountId, date, id, 1 FROM Message`);
  await bed.start();
  const shown = () => bed.stored<MessageJSON>('Message')[0]!.files[0]!.contentId;
  expect([shown(), isRead()]).toEqual(['a@home', true]);
  await expect.poll(shown, { timeout: 20_000 }).toBeUndefined();
  await expect.poll(() => all('SELECT * FROM EngineUnsearched')).toEqual([]);
  database.close();
});
