import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DataFolder } from '../data-folder';
import { SecretBox } from '../secrets';
import { ServiceDatabase } from '../service-database';
import { Mailboxes } from './mailboxes';

it("begins with the person's own mailbox, also when they share an older one", () => {
  const folder = new DataFolder(mkdtempSync(join(tmpdir(), 'quenby-service-')));
  const database = ServiceDatabase.open(folder);
  const mailboxes = new Mailboxes(database, new SecretBox(randomBytes(32)));
  database.run(`INSERT INTO Person VALUES ('ben', 'Ben@example.org', 'Ben', 'Hill', '')`);
  for (const name of ['office', 'ben', 'sales']) {
    const emailAddress = `${name}@example.org`;
    mailboxes.save({ id: name, emailAddress, displayName: '', settings: {} });
    mailboxes.offer('ben', name);
    mailboxes.add('ben', name);
  }
  expect(mailboxes.of('ben').map(({ id }) => id)).toEqual(['ben', 'office', 'sales']);
  database.close();
  rmSync(folder.path, { recursive: true });
});
