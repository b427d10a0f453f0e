import { randomUUID } from 'node:crypto';
import { Contact } from '../app/src/flux/models/contact';
import { Message } from '../app/src/flux/models/message';

export function person(name: string): Contact {
  return new Contact({ name, email: `${name.toLowerCase()}@example.org` });
}

/** A draft from Ann to Ben as the composer hands it to the engine, ready for a task. */
export function clientDraft(accountId: string, fields: object = {}): Record<string, unknown> {
  const draft = new Message({
    headerMessageId: `${randomUUID().toUpperCase()}@quenby.example`,
    accountId,
    version: 0,
    from: [person('Ann')],
    to: [person('Ben')],
    date: new Date(),
    subject: 'Lunch',
    body: '<p>Shall we meet?</p>',
    draft: true,
    pristine: false,
    ...fields,
  });
  return JSON.parse(JSON.stringify(draft)) as Record<string, unknown>;
}
