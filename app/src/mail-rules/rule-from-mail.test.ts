import { expect, it } from 'vitest';
import { Folder } from '../flux/models/folder';
import { automaticName, cleanSubject, offeredConditions, ruleOf } from './rule-from-mail';

it.each([
  ['Re: RE:Fwd: Lunch', 'Lunch'],
  ['re[4]: AW: Sv:  Lunch ', 'Lunch'],
  ['Re : Lunch', 'Re : Lunch'],
  ['Regarding lunch', 'Regarding lunch'],
  ['VS:', ''],
  [undefined, ''],
])('takes %j for %j', (subject, clean) => {
  expect(cleanSubject(subject)).toBe(clean);
});

const example = {
  ...{ accountId: 'a', fromEmail: 'joe@example.com', subject: 'Re: Bill 7' },
  ...{ recipientEmail: 'ann@example.org' },
};
const choices = {
  ...{ conditions: offeredConditions(example), folderId: '' },
  ...{ moveToTrash: false, markAsRead: false, star: false },
};
const folders = [new Folder({ id: 'f1', path: 'Bills' })];
const ticked = (...keys: string[]) =>
  choices.conditions.map(condition => ({ ...condition, isTicked: keys.includes(condition.key) }));

it('offers what the message has something for', () => {
  expect(choices.conditions.map(({ key, value }) => `${key} ${value}`)).toEqual([
    ...['from joe@example.com', 'domain @example.com', 'subject Bill 7'],
    'recipient ann@example.org',
  ]);
  const bare = { ...example, fromEmail: 'joe', subject: 'Re: ', recipientEmail: '' };
  expect(offeredConditions(bare).map(({ key }) => key)).toEqual(['from']);
});

it('names the rule after what is chosen', () => {
  const conditions = ticked('domain', 'subject');
  expect(automaticName({ ...choices, conditions, folderId: 'f1' }, folders)).toBe(
    '@example.com + Bill 7 → Bills',
  );
  expect(automaticName({ ...choices, folderId: 'f1', moveToTrash: true }, folders)).toBe(
    'joe@example.com → Trash',
  );
  expect(automaticName({ ...choices, conditions: ticked() }, folders)).toBe('Untitled Rule');
});

it('makes a rule of the choices, and says what is missing', () => {
  const rule = (changes: object, usesLabels = false) =>
    ruleOf({ ...choices, ...changes }, { usesLabels });
  expect(rule({ conditions: ticked('recipient'), folderId: 'f1', star: true }, true)).toEqual({
    conditionMode: 'all',
    conditions: [
      { templateKey: 'anyRecipient', comparatorKey: 'contains', value: 'ann@example.org' },
    ],
    actions: [{ templateKey: 'moveToLabel', value: 'f1' }, { templateKey: 'star' }],
  });
  expect(rule({ folderId: 'f1', moveToTrash: true }).actions).toEqual([
    { templateKey: 'moveToTrash' },
  ]);
  expect(() => rule({})).toThrow('Choose what the rule should do.');
  const emptied = choices.conditions.map(condition => ({ ...condition, value: ' ' }));
  expect(() => rule({ conditions: emptied, star: true })).toThrow('at least one condition');
});
