import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';
import type { DraftForSending } from '../../extensions/composer-extension';
import * as ExtensionRegistry from '../../registries/extension-registry';
import { SoundRegistry } from '../../registries/sound-registry';
import { Contact } from '../models/contact';
import { Message } from '../models/message';

let page: PageInProcess;
let SendDraftTask: typeof import('./send-draft-task').SendDraftTask;
const announced: unknown[] = [];

beforeAll(async () => {
  const account = (id: string) => ({ id, emailAddress: `${id}@example.org`, __cls: 'Account' });
  page = await PageInProcess.open({ settings: { accounts: ['ann', 'ben'].map(account) } });
  stubDocument();
  ({ SendDraftTask } = await import('./send-draft-task'));
  const { Actions } = await import('../actions');
  Actions.draftDeliverySucceeded.listen(draft => announced.push(draft));
  Actions.draftDeliveryFailed.listen(failure => announced.push(failure));
  SoundRegistry.playSound = async name => void announced.push(name);
});
beforeEach(() => {
  ExtensionRegistry.Composer.clear();
  announced.length = 0;
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

const people = (...names: string[]) =>
  names.map(name => new Contact({ name, email: `${name}@example.org` }));
const draft = (more = {}) =>
  new Message({
    ...{ accountId: 'ann', headerMessageId: 'h', threadId: 't', draft: true },
    ...{ from: people('ann'), to: people('a'), cc: people('b'), bcc: people('c') },
    ...{ body: '<p>Hello</p>', ...more },
  });
const greeting = {
  name: 'greeting',
  applyTransformsForSending: ({ draft: sent, draftBodyRootNode, recipient }: DraftForSending) => {
    const text = ` ${recipient?.name ?? 'all'}`;
    if (draftBodyRootNode) draftBodyRootNode.append(text);
    else sent.body += text;
  },
};

it.each([
  ['HTML', { body: '<img src=x onerror=alert(1)>' }, '<img src="x" onerror="alert(1)"> all'],
  ['plain text', { plaintext: true, body: 'soft\u200b\nbreak' }, 'soft\nbreak all'],
])('sends %s as the extensions make it, and leaves the draft alone', (_kind, more, body) => {
  ExtensionRegistry.Composer.register(greeting);
  const original = draft(more);
  const task = SendDraftTask.forSending(original);
  expect([task.draft.body, original.body]).toEqual([body, more.body]);
  expect(task.toJSON()).toMatchObject({
    ...{ aid: 'ann', headerMessageId: 'h', draft: { hMsgId: 'h', body } },
  });
  expect(task.toJSON()).not.toHaveProperty('perRecipientBodies');
});

it('gives each recipient their own text when an extension asks for that', () => {
  ExtensionRegistry.Composer.register({ ...greeting, needsPerRecipientBodies: () => true });
  const task = SendDraftTask.forSending(draft());
  expect(task.draft.body).toBe('<p>Hello</p>');
  expect(new SendDraftTask(task.toJSON()).perRecipientBodies).toEqual({
    self: '<p>Hello</p>',
    'a@example.org': '<p>Hello</p> a',
    'b@example.org': '<p>Hello</p> b',
    'c@example.org': '<p>Hello</p> c',
  });
});

it('refuses extensions that would change the HTML of the draft', () => {
  const applyTransformsForSending = ({ draft: sent }: DraftForSending) => void (sent.body = 'x');
  ExtensionRegistry.Composer.register({ name: 'old', applyTransformsForSending });
  expect(() => SendDraftTask.forSending(draft())).toThrow('should modify the HTML body DOM');
});

it.each([
  [{ from: [] }, 'you must populate `from` before sending'],
  [{ from: people('stranger') }, 'you can only send drafts from a configured account'],
  [{ from: people('ben') }, 'The from address has changed since you started sending this draft.'],
])('refuses a draft with %o', (more, message) => {
  expect(() => SendDraftTask.forSending(draft(more)).willBeQueued()).toThrow(message);
});

it('tells of a message that has gone out, and plays the sound to whoever has sent it', () => {
  const sent: unknown[] = [];
  ExtensionRegistry.Composer.register({ name: 'x', onSendSuccess: ({ id }) => sent.push(id) });
  const succeed = (silent?: boolean) => {
    const task = SendDraftTask.forSending(draft({ id: 'm' }), { silent });
    new SendDraftTask(task.toJSON()).onSuccess();
    return task.label();
  };
  expect([succeed(), succeed(true), sent]).toEqual(['Sending message', null, ['m', 'm']]);
  const delivery = { headerMessageId: 'h', accountId: 'ann' };
  expect(announced).toEqual([delivery, 'send', delivery]);
});

it.each([
  [
    { key: 'send-partially-failed', debuginfo: 'ErrorConnection:::a@b.c, d@e.f' },
    /^We were unable to deliver this message to some recipients/,
    /these recipients:\na@b\.c, d@e\.f\n\nError: Connection Error - /,
  ],
  [
    { key: 'send-failed', debuginfo: '550 No such user' },
    /^Sorry, Quenby was unable to deliver this message: 550 No such user$/,
    undefined,
  ],
  [
    { key: 'no-sent-folder' },
    /^Your `Sent Mail` folder could not be/,
    /^In order to send mail through Quenby/,
  ],
  [
    { key: 'odd', debuginfo: 'x' },
    /^We were unable to deliver this message\.$/,
    /^An unknown error has occurred: \{"key":"odd","debuginfo":"x"\}$/,
  ],
])('says why a message has not gone out: %o', (error, errorMessage, errorDetail) => {
  SendDraftTask.forSending(draft()).onError(error);
  expect(announced).toEqual([
    {
      ...{ threadId: 't', headerMessageId: 'h' },
      errorMessage: expect.stringMatching(errorMessage),
      ...(errorDetail && { errorDetail: expect.stringMatching(errorDetail) }),
    },
  ]);
});
