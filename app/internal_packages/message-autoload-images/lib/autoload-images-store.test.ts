import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';

let page: PageInProcess;
let mail: MailChanges;
let hub: typeof import('quenby-exports');
let Store: (typeof import('./autoload-images-store'))['AutoloadImagesStore'];
let Actions: typeof import('./autoload-images-actions');

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/announcement')),
  ...(await import('../../../src/flux/stores/category-store')),
  ...(await import('../../../src/flux/stores/message-body-processor')),
  ...(await import('../../../src/flux/models/contact')),
  ...(await import('../../../src/flux/models/folder')),
  ...(await import('../../../src/flux/models/message')),
  Platform: await import('../../../src/platform'),
  Utils: await import('../../../src/flux/models/utils'),
}));

const listFile = () => join(page.folder, 'autoload-images-whitelist.txt');

beforeAll(async () => {
  const account = { id: 'ann', emailAddress: 'ann@example.org', __cls: 'Account' };
  page = await PageInProcess.open({ settings: { accounts: [account] } });
  await writeFile(listFile(), 'Known+tag@a.org\r\nother@a.org');
  hub = await import('quenby-exports');
  mail = await mailChangesIn(page);
  Actions = await import('./autoload-images-actions');
  ({ AutoloadImagesStore: Store } = await import('./autoload-images-store'));
  mail.persist(new hub.Folder({ id: 'spam', accountId: 'ann', role: 'spam', path: 'Spam' }));
  await eventually(() => expect(hub.CategoryStore.getSpamCategory('ann')).toBeTruthy());
});
afterAll(async () => {
  mail.close();
  await page.close();
  await removePagePrograms();
});

const picture = '<img src="https://a.example/a.png">';

function messageFrom(email: string, more: object = {}) {
  const from = [new hub.Contact({ email })];
  return new hub.Message({ id: email, accountId: 'ann', from, body: picture, ...more });
}
const isBlocked = (email: string, more?: object) =>
  Store.shouldBlockImagesIn(messageFrom(email, more));

it('blocks what can load, except from senders on the list', async () => {
  expect(isBlocked('new@a.org')).toBe(true);
  expect(isBlocked('new@a.org', { body: '<p>Hi</p>' })).toBe(false);
  expect(isBlocked('new@a.org', { plaintext: true })).toBe(false);
  await eventually(() => expect(isBlocked('KNOWN@a.org')).toBe(false));
});

it('allows everything but spam when the person wants that', () => {
  const spam = { folder: new hub.Folder({ id: 'spam', accountId: 'ann' }) };
  page.config.set('core.reading.autoloadImages', true);
  expect([isBlocked('new@a.org'), isBlocked('new@a.org', spam)]).toEqual([false, true]);
  page.config.set('core.reading.autoloadImages', false);
});

it('allows a single message, and no more when nobody knows who sent it', () => {
  Actions.temporarilyEnableImages(messageFrom('once@a.org'));
  expect(isBlocked('once@a.org')).toBe(false);
  expect(isBlocked('once@a.org', { id: 'next' })).toBe(true);
  Actions.permanentlyEnableImages(messageFrom('no address'));
  expect(isBlocked('no address')).toBe(false);
  expect(isBlocked('another without')).toBe(true);
});

it('adds to the list what other windows have not seen yet, and never writes over one it cannot read', async () => {
  await writeFile(listFile(), 'of-another-window@a.org');
  Actions.permanentlyEnableImages(messageFrom('New+x@a.org'));
  // The window may close right after that.
  await new Promise<void>(done => {
    if (page.beforeUnload.every(mayClose => mayClose(done))) done();
  });
  expect(await readFile(listFile(), 'utf8')).toBe('of-another-window@a.org\nnew@a.org');

  await rm(listFile());
  await mkdir(listFile()); // exists, and is no file that could be read
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  Actions.permanentlyEnableImages(messageFrom('late@a.org'));
  const start = 'AutoloadImagesStore could not save whitelist: ';
  await eventually(() => expect(told).toHaveBeenCalledWith(start, expect.anything()));
  expect(isBlocked('late@a.org')).toBe(false);
});
