import { expect, it, vi } from 'vitest';
import type { Account } from '../../../../../src/flux/models/account';
import { aliasText } from './alias-text';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../../src/intl')),
  ...(await import('../../../../../src/regexp-utils')),
}));

const ann = 'ann@example.org';

it.each([
  ['', 'Ann', `Ann <${ann}>`],
  ['Ann of Sales', 'Ann', `Ann of Sales <${ann}>`],
  ['sales@example.org', 'Ann', 'Ann <sales@example.org>'],
  ['<sales@example.org>', 'Ann', 'Ann <sales@example.org>'],
  ['Sales sales@example.org', 'Ann', 'Sales <sales@example.org>'],
  ['Sales <sales@example.org>, too', 'Ann', 'Sales <sales@example.org>'],
  ['sales@example.org', '', 'No name provided <sales@example.org>'],
])('%j of %j becomes %j', (typed, name, alias) => {
  expect(aliasText(typed, { name, emailAddress: ann } as Account)).toBe(alias);
});
