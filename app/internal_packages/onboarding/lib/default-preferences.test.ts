/*
 * Checks the pairs of layout and template: Gmail users get a list, others a split view, and a
 * Microsoft account outranks the Mac.
 */
import { expect, it } from 'vitest';
import { defaultPreferences } from './default-preferences';

const templates = ['Apple Mail', 'Gmail', 'Inbox by Gmail', 'Outlook'];

it.each([
  ['gmail', true, 'list', 'Gmail'],
  ['office365', true, 'split', 'Outlook'],
  ['imap', true, 'split', 'Apple Mail'],
  ['imap', false, 'split', 'Outlook'],
])('suits somebody with %s (on a Mac: %s)', (provider, isMac, mode, template) => {
  expect(defaultPreferences(provider, isMac, templates)).toEqual({ mode, template });
});
