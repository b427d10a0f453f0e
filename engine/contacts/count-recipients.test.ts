import { afterAll, beforeAll, expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { ContactJSON, ContactRowJSON, MessageJSON } from '../model-json';
import { countRecipients } from './count-recipients';

let bed: Awaited<ReturnType<typeof newLocalMail>>;
beforeAll(async () => void (bed = await newLocalMail()));
afterAll(() => bed.remove());

const person = (email: string, name = ''): ContactJSON => ({ name, email, __cls: 'Contact' });

/** Stores messages to these people in one go. */
function send(...messages: readonly (readonly [id: string, to: readonly ContactJSON[]])[]) {
  bed.mail.store.change('soon', change => {
    for (const [id, to] of messages) {
      change.database.run(
        "INSERT OR IGNORE INTO EngineMessage (id, accountId, digest, marks) VALUES (?, 'a1', '', 0)",
        id,
      );
      countRecipients(change, bed.mail, { id, to, cc: [], bcc: [] } as unknown as MessageJSON);
    }
  });
}

it('counts each message once, and writes down each person once for many of them', () => {
  const people = () =>
    bed.database
      .all<{ data: string }>('SELECT data FROM Contact ORDER BY id')
      .map(({ data }) => JSON.parse(data) as ContactRowJSON)
      .map(({ name, email, refs, v }) => ({ name, email, refs, v }));
  const found = (word: string) =>
    bed.database.all('SELECT 1 FROM ContactSearch WHERE ContactSearch MATCH ?', word).length;

  send(
    ['m1', [person('cem@example.org')]],
    ['m1', [person('cem@example.org')]],
    ['m2', [person('Cem@example.org', 'Cem Aksoy'), person('ann@example.org')]],
    ['m3', [person('cem@example.org')]],
  );
  expect(people()).toMatchObject([{ name: 'Cem Aksoy', refs: 3, v: 1 }]);
  send(['m3', [person('cem@example.org')]], ['m4', [person('cem@example.org', 'C. A.')]]);
  expect(people()).toMatchObject([{ name: 'Cem Aksoy', refs: 4, v: 2 }]);
  expect([found('aksoy'), found('cem')]).toEqual([1, 1]);
});
