/*
 * Holds the generated mailbox against independent readers: a mail parser must get back what was
 * composed, and an IMAP client must find it all in the server's folders. The other tests look at
 * the generator alone, for repeatable bytes and for answers that come after what they answer. They
 * share one list made at load time, which no test changes.
 */
import { simpleParser } from 'mailparser';
import { describe, expect, it } from 'vitest';
import { startMailServer } from '../mail-server';
import { logIn } from '../mail-server/log-in';
import { fillMailbox, mailbox, type MailboxOptions } from './mailbox';
import { compose } from './mime';

/**
 * A fixed `until` keeps the dates, and with them the bytes, the same on each run; without it the
 * mailbox would end now.
 */
const options: MailboxOptions = {
  email: 'nora@example.org',
  messages: 400,
  until: new Date('2026-03-10T12:00:00Z'),
};
/**
 * A generator can be run through only once, so its messages are kept in an array for several
 * tests. With no `life` or `seed` given, this is the private mailbox of seed 1.
 */
const messages = [...mailbox(options)];
/**
 * Composing turns line ends into CRLF, so only the words and their order are compared: "a\r\n\r\nb
 * " becomes "a b". A missing or `false` body counts as empty text.
 */
const onOneLine = (text: string | false | undefined) => (text || '').replace(/\s+/g, ' ').trim();

describe('mailbox', () => {
  it('is the same for the same seed, on any day', () => {
    const bytes = (seed: number) => Buffer.concat([...mailbox({ ...options, seed })].map(compose));
    expect(bytes(7).equals(bytes(7))).toBe(true);
    expect(bytes(7).equals(bytes(8))).toBe(false);
    expect(messages).toHaveLength(400);
  });

  it.each([
    ['private', ['de', 'en', 'es', 'he', 'zh']],
    ['work', ['ar', 'en', 'fr', 'ja']],
  ] as const)('can be read by others as it was meant (%s: %j)', async (life, expected) => {
    const languages = new Set<string>();
    for (const message of mailbox({ ...options, life })) {
      const read = await simpleParser(compose(message), {
        skipImageLinks: true,
        skipTextLinks: true,
      });
      expect(read.subject).toBe(message.subject);
      // The date header holds whole seconds, so 12:00:00.750 comes back as 12:00:00.000.
      expect(read.date!.getTime()).toBe(Math.floor(message.date.getTime() / 1000) * 1000);
      expect(read.from!.value[0]).toMatchObject({
        name: message.from.name,
        address: message.from.email,
      });
      expect(onOneLine(read.text)).toBe(onOneLine(message.text));
      expect(onOneLine(read.html)).toBe(onOneLine(message.html));
      // An invitation's calendar part comes from `calendar`, not from `files`, and would be one
      // too many in the comparison below.
      const files = read.attachments.filter(file => file.contentType !== 'text/calendar');
      expect(files.map(file => [file.filename, file.content])).toEqual(
        (message.files ?? []).map(file => [file.name, file.content]),
      );
      languages.add(message.from.language);
    }
    expect([...languages].sort()).toEqual(expected);
  });

  it('holds conversations whose answers name what they answer', () => {
    const byId = new Map(messages.map(message => [message.messageId, message]));
    expect(byId.size).toBe(messages.length);
    const answers = messages.filter(message => message.references?.length);
    // Without enough answers the loop below could pass while checking next to nothing.
    expect(answers.length).toBeGreaterThan(100);
    for (const answer of answers) {
      // The last reference is the message answered directly, the same one that `compose` puts into
      // In-Reply-To.
      const answered = byId.get(answer.references!.at(-1)!);
      // The oldest conversations are cut off.
      if (answered) expect(answered.date.getTime()).toBeLessThan(answer.date.getTime());
    }
  });

  it('lies in the folders of a real server', async () => {
    const server = await startMailServer();
    try {
      const { email } = server.accounts[0]!;
      // The address of the server's account replaces the one in `options`, so owner and folders
      // belong together.
      fillMailbox(server.mailbox(email), { ...options, email });
      const client = await logIn(server);
      const folders = await client.list({ statusQuery: { messages: true } });
      // A folder listed without a status counts as empty.
      const counts = folders.map(({ status }) => status?.messages ?? 0);
      expect(counts.reduce((sum, count) => sum + count)).toBe(400);
      expect(folders.map(({ path }) => path)).toContain('Lists/Allotments');
    } finally {
      await server.stop();
    }
  });
});
