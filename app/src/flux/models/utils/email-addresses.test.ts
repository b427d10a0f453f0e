import { describe, expect, it } from 'vitest';
import {
  emailHasCommonDomain,
  emailIsEquivalent,
  emailsHaveSameDomain,
  likelyNonHumanEmail,
  toEquivalentEmailForm,
} from './email-addresses';

it.each([
  ['John+News@Host ', 'john@host'],
  ['a+b@c@d', 'a@d'],
  ['a@b@c', 'a@b@c'],
  ['Jane.Doe+news@GoogleMail.com ', 'janedoe@gmail.com'],
  ['jane.doe@company.example', 'jane.doe@company.example'],
  ['no address', '@'],
  ['+tag@host', '@'],
  [null, '@'],
])('%j has the equivalent form %j', (email, form) => {
  expect(toEquivalentEmailForm(email)).toBe(form);
});

it.each([
  ['Ann+shops@example.org', ' ann@EXAMPLE.org', true],
  ['ann@example.org', 'ann@example.com', false],
  ['root', 'ROOT', true],
  ['root', 'daemon', false], // neither is an address: they must not pass for the same one
])('%j and %j reach one mailbox: %s', (email1, email2, result) => {
  expect(emailIsEquivalent(email1, email2)).toBe(result);
});

it('compares domains', () => {
  expect(emailsHaveSameDomain('x@Host', 'y@HOST ')).toBe(true);
  expect(emailsHaveSameDomain('x@host', 'y@other')).toBe(false);
  expect(emailsHaveSameDomain('x@host')).toBe(false);
  expect(emailsHaveSameDomain('x@', 'y@')).toBe(false);
  expect(emailHasCommonDomain('Ann@Gmail.com ')).toBe(true);
  expect(emailHasCommonDomain('ann@constructor')).toBe(false);
});

describe('automated senders', () => {
  it.each(['no_reply@host', 'NoReply@host', 'team@host', 'a123456@host', `${'a'.repeat(44)}@host`])(
    '%s is one',
    email => expect(likelyNonHumanEmail(email)).toBe(true),
  );
  it.each(['jane.doe@host', 'teamwork@host', 'a12345@host6', '', undefined])('%s is none', email =>
    expect(likelyNonHumanEmail(email)).toBe(false),
  );
});
