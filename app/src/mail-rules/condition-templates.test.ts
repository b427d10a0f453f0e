import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Message } from '../flux/models/message';
import { ThreadedWorker } from '../../../testing/threaded-worker';
import { ConditionTemplates, holdsFor } from './condition-templates';
import { Template } from './template';

beforeEach(() => void vi.stubGlobal('Worker', ThreadedWorker));
afterEach(() => void vi.unstubAllGlobals());

const message = new Message({
  from: [{ name: 'Joanne', email: 'ANNA@example.org' }],
  to: [],
  cc: [{ name: 'Ben', email: 'ben@example.org' }],
  files: [{ id: 'f', filename: 'Bill.PDF' }],
  subject: 'RE: Hello',
});

it.each([
  ['from', 'contains', 'ann', true],
  ['from', 'contains', 'joanne', true], // by the name
  ['from', 'contains', '', false],
  ['from', 'doesNotContain', 'ann', false],
  ['from', 'doesNotContain', '', false],
  ['to', 'doesNotContain', 'x', true], // nobody there contains it
  ['anyRecipient', 'beginsWith', 'BEN@', true],
  ['anyAttachmentName', 'endsWith', '.pdf', true],
  ['subject', 'equals', 're: hello', true],
  ['subject', 'equals', '', false],
  ['subject', 'exists', undefined, true],
  ['subject', 'matchesExpression', '^re:', true],
  ['subject', 'matchesExpression', '^hello', false],
  ['subject', undefined, 're: hello', false], // exactly, where no comparison is named
  ['hasAttachment', undefined, 'true', true],
  ['starred', undefined, 'false', true],
  ['starred', undefined, undefined, false],
  // What nobody can tell here holds for no message, or all mail would be moved away.
  ['sender', 'doesNotContain', 'x', false],
  ['header', 'doesNotContain', 'x', false],
  ['body', 'doesNotContain', 'x', false],
  ['colour', 'contains', 'red', false],
])('%s %s %j: %s', async (templateKey, comparatorKey, value, expected) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(await holdsFor({ templateKey, comparatorKey, value }, message)).toBe(expected);
});

it('refuses an expression that is none', () => {
  const condition = { templateKey: 'subject', comparatorKey: 'matchesExpression', value: '(' };
  expect(() => holdsFor(condition, message)).toThrow(SyntaxError);
});

it('ends an expression that takes too long, and goes on with the next', async () => {
  const subject = `${'a'.repeat(40)}!`;
  const test = (value: string) =>
    holdsFor(
      { templateKey: 'subject', comparatorKey: 'matchesExpression', value },
      new Message({ subject }),
    );
  const endless = test('^(a+)+$');
  const next = test('^a+!$');
  await expect(endless).rejects.toThrow('too long');
  expect(await next).toBe(true);
});

it('makes an instance of another template its own, with what was entered', () => {
  const [from] = ConditionTemplates;
  const subject = ConditionTemplates.find(({ key }) => key === 'subject')!;
  const starred = ConditionTemplates.find(({ key }) => key === 'starred')!;
  const instance = { ...from!.createDefaultInstance(), comparatorKey: 'beginsWith', value: 'A' };
  expect(subject.coerceInstance(instance)).toEqual({
    templateKey: 'subject',
    comparatorKey: 'beginsWith',
    value: 'A',
  });
  expect(starred.coerceInstance(instance)).toEqual({ templateKey: 'starred', value: 'A' });
  expect(subject.coerceInstance(instance).comparatorKey).toBe('contains');
});

it.each([
  [() => new Template('', 'None'), 'valid key'],
  [() => new Template('a', 'Other' as 'None'), 'valid type'],
  [() => new Template('a', 'Enum'), '`values`'],
])('refuses a template that lacks something', (make, reason) => {
  expect(make).toThrow(reason);
});
