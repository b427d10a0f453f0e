import { readdirSync, readFileSync } from 'node:fs';
import { ImapFlow } from 'imapflow';
import { expect, it } from 'vitest';
import { startMailServer } from '../../testing/mail-server';
import { ObjectIds } from '../ids';
import { readBody } from './body';
import { readRawMessage } from './raw-message';
import { readStructure } from './structure';

const FIXTURES = new URL('fixtures/', import.meta.url);
const OWNER = { ids: new ObjectIds('ann@example.org'), accountId: 'a1', messageId: 'm1' };

it('reads the same from the parts that a mail server finds as from the whole message', async () => {
  const server = await startMailServer();
  const { host, port } = server.imap;
  const [{ email: user, password: pass }] = server.accounts;
  const client = new ImapFlow({
    host,
    port,
    auth: { user, pass },
    doSTARTTLS: false,
    logger: false,
  });
  try {
    const names = readdirSync(FIXTURES);
    for (const name of names) server.deliver(user, readFileSync(new URL(name, FIXTURES)));
    await client.connect();
    await client.mailboxOpen('INBOX');
    const messages = await client.fetchAll('1:*', { bodyStructure: true, source: true });
    expect(messages).toHaveLength(names.length);
    for (const { seq, bodyStructure, source } of messages) {
      const structure = readStructure(bodyStructure!, OWNER);
      const wanted = structure.body.flatMap(piece => ('part' in piece ? [piece.part] : []));
      const fetched = await client.fetchOne(String(seq), { bodyParts: wanted });
      const parts = fetched ? fetched.bodyParts : undefined;
      const whole = await readRawMessage(source!, OWNER);
      expect(readBody(structure, part => parts?.get(part))).toEqual(whole.text);
      const idsOf = ({ files }: typeof structure) =>
        files.map(({ json }) => [json.id, json.filename]);
      expect(idsOf(structure)).toEqual(idsOf(whole.structure));
    }
  } finally {
    await client.logout();
    await server.stop();
  }
});
