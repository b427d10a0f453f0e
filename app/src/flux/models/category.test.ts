/*
 * Checks how categories are named and sorted into kinds. Names are tested twice, as cut from the
 * server's path and as translated for people, and kinds follow from the role, the path and the
 * setting for "important". That setting comes from a stubbed AppEnv, while the translation cases
 * also install a hub and switch the language.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installHub } from '../../global/hub';
import { applyBrowserLocalizations } from '../../intl';
import { Category } from './category';
import { Folder } from './folder';
import { Label } from './label';

/**
 * Read at each call of the stub, so a test can change the setting halfway; it is reset after each
 * test.
 */
let showImportant = true;
beforeEach(() => vi.stubGlobal('AppEnv', { config: { get: () => showImportant } }));
afterEach(() => {
  vi.unstubAllGlobals();
  showImportant = true;
});

describe('Category', () => {
  // A prefix goes only when a separator and a further name follow it: INBOXES and a lone Quenby
  // stay whole. Case matters too, as Inbox/Receipts shows.
  it.each([
    ['INBOX', 'Inbox'],
    ['INBOX/Receipts', 'Receipts'],
    ['INBOX.Receipts', 'Receipts'],
    ['INBOXES', 'INBOXES'],
    ['Inbox/Receipts', 'Inbox/Receipts'],
    ['[Gmail]/Sent Mail', 'Sent Mail'],
    ['[Google Mail]/Gesendet', 'Gesendet'],
    ['Pellamy/Snoozed', 'Snoozed'],
    ['Quenby.Snoozed', 'Snoozed'],
    ['INBOX.Quenby.Snoozed', 'Snoozed'],
    ['Quenby', 'Quenby'],
    ['Entw&APw-rfe', 'Entwürfe'],
  ])('shows %s as %s', (path, name) => {
    expect(new Folder({ path }).displayName).toBe(name);
  });

  it.each([
    ['de', 'trash', 'Deleted Items', 'Papierkorb'],
    ['de', 'archive', 'Old mail', 'Old mail'], // somebody's own name
    ['de', 'sent', 'Sent', 'Sent'], // beside a folder with that name
    ['en', 'trash', 'Deleted Items', 'Deleted Items'],
  ])('in %s, names for the role %s the folder "%s" %s', async (locale, role, path, name) => {
    const { default: texts } = await import('../../../lang/de.json');
    applyBrowserLocalizations(locale, locale === 'de' ? texts : {});
    // Already bears the German name for sent mail, so the third case finds that name taken and
    // keeps the server's.
    const sent = new Folder({ path: texts['Sent Mail'] });
    installHub({ CategoryStore: { categories: () => [sent] } } as never);
    expect(new Folder({ role, path }).shownName).toBe(name);
    applyBrowserLocalizations('en');
  });

  // With an empty role the path decides: "drafts" is locked and hidden through it, but not
  // standard, which looks at the role alone.
  it.each([
    [{ role: 'inbox' }, ['standard']],
    [{ role: 'sent' }, ['standard', 'locked', 'hidden']],
    [{ role: 'archive' }, ['standard', 'hidden', 'archive']],
    [{ role: 'starred' }, ['hidden']],
    [{ role: '', path: 'drafts' }, ['locked', 'hidden']],
    [{ role: '', path: 'Receipts' }, ['user']],
  ])('%j is %j', (data, kinds) => {
    const category = new Label(data);
    const tests = {
      standard: category.isStandardCategory(),
      user: category.isUserCategory(),
      locked: category.isLockedCategory(),
      hidden: category.isHiddenCategory(),
      archive: category.isArchive(),
    };
    // Keeps the order of the object above, so the expected kinds must be listed in that order.
    expect(Object.entries(tests).flatMap(([kind, holds]) => (holds ? kind : []))).toEqual(kinds);
  });

  it('takes "important" for a standard role only while it is shown', () => {
    const important = new Label({ role: 'important' });
    expect(important.isStandardCategory()).toBe(true);
    showImportant = false;
    expect(important.isStandardCategory()).toBe(false);
    // Still hidden by its role, so losing the standard kind doesn't make it a user's category.
    expect(important.isUserCategory()).toBe(false);
    // The argument wins over the setting, which is still off here.
    expect(important.isStandardCategory(true)).toBe(true);
  });

  it('tells the role that categories share', () => {
    const [inbox, trash] = ['inbox', 'trash'].map(role => new Folder({ role }));
    expect(Category.categoriesSharedRole([inbox!, new Label({ role: 'inbox' })])).toBe('inbox');
    expect(Category.categoriesSharedRole([inbox!, trash!])).toBeNull();
    expect(Category.categoriesSharedRole([])).toBeNull();
  });

  it('knows its kind and hue', () => {
    expect([new Folder().displayType(), new Label().displayType()]).toEqual(['folder', 'label']);
    expect(() => new Category().displayType()).toThrow('Base class');
    // The character codes of "a" and "b" add up to 195, which gives a hue of about 150.8.
    expect(new Label({ path: 'ab' }).hue()).toBe((97 + 98) * (396 / 512));
  });
});
