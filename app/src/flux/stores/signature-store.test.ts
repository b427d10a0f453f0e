/*
 * Runs the signature store against the settings of a page that lives in the test process. Each
 * test opens its own page with its own settings, drives the store through actions or through
 * changed settings, and then compares what the store answers with what has been saved. Page,
 * actions and store are shared variables that open() fills anew, so a test has to call it before
 * anything else.
 */
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';

let page: PageInProcess;
let Actions: typeof import('../actions').Actions;
let SignatureStore: typeof import('./signature-store').SignatureStore;

afterEach(() => page.close());
afterAll(removePagePrograms);

const account = (name: string) => ({
  ...{ id: name, emailAddress: `${name}@example.org`, __cls: 'Account' },
  aliases: [`${name}.alias@example.org`],
});
const signature = (id: string, more = {}) => ({
  ...{ id, title: id, body: `<p>${id}</p>`, data: { templateName: '' }, ...more },
});
const stored = (key: string) => page.configOfWindow().get(key);
const signerOf = (name: string) => SignatureStore.signatureForEmail(`${name}@example.org`)?.id;

async function open(settings: object) {
  // The store reads the settings while its module loads. So the old modules have to go and the new
  // page has to be open before the imports, or a test would get the store of the one before.
  vi.resetModules();
  const accounts = [account('ann'), account('work')];
  page = await PageInProcess.open({
    windowType: 'thread-popout',
    settings: { accounts, ...settings },
  });
  ({ Actions } = await import('../actions'));
  ({ SignatureStore } = await import('./signature-store'));
}

it('signs for new people until they choose, and asks nobody twice', async () => {
  await open({ defaultSignatures: { 'work@example.org': null } });
  expect(SignatureStore.selectedSignature()).toMatchObject({ id: 'initial', title: 'Default' });
  expect(SignatureStore.selectedSignature()!.body).toMatch(/^<div><div>Sent from Quenby, the best/);
  // The null for work is a choice already made and outlasts the dealing out of the first
  // signature. Aliases aren't dealt one, as only the main address of an account is.
  expect(['ann', 'work', 'ann.alias'].map(signerOf)).toEqual(['initial', undefined, undefined]);
  expect(stored('signatures')).toBeUndefined();

  page.config.set('accounts', ['ann', 'work', 'club'].map(account));
  page.config.set('accountsVersion', 1);
  expect(signerOf('club')).toBe('initial');

  // Whoever changes the first signature keeps it, also after the next start.
  Actions.upsertSignature(signature('initial', { title: 'Mine' }), 'initial');
  // Reading the settings again stands for the next start.
  SignatureStore.activate();
  expect(['ann', 'work', 'club'].map(signerOf)).toEqual(['initial', undefined, 'initial']);
  Actions.removeSignature(SignatureStore.selectedSignature()!);
  SignatureStore.activate();
  // An empty object is saved, not nothing, and that tells a person without signatures from one who
  // has yet to begin.
  expect([SignatureStore.getSignatures(), stored('signatures')]).toEqual([{}, {}]);
});

it('keeps signatures, and which address has which', async () => {
  await open({
    signatures: { b: signature('b', { data: undefined }), a: signature('a') },
    defaultSignatures: { 'ann@example.org': 'b', 'work@example.org': 'gone' },
  });
  expect(SignatureStore.selectedSignature()).toMatchObject({
    ...{ id: 'b', data: { title: '', templateName: '' } },
  });
  // Addresses count as they are spelled, and an id that no signature has gives none.
  expect(['ann', 'ANN', 'work', 'toString'].map(signerOf)).toEqual([
    'b',
    ...Array(3).fill(undefined),
  ]);

  Actions.toggleAccount('ann@example.org');
  expect(stored('defaultSignatures')['ann@example.org']).toBeNull();
  Actions.selectSignature('a');
  // The first toggle took b away, as it was both selected and in use. Now a is selected and
  // differs from the stored null, so it is set.
  Actions.toggleAccount('ann@example.org');
  expect(signerOf('ann')).toBe('a');

  Actions.removeSignature(signature('a'));
  expect(Object.keys(stored('signatures'))).toEqual(['b']);
  // The address still names a, which no longer leads anywhere, while the selection moves on to the
  // first signature left.
  expect([SignatureStore.selectedSignature()?.id, signerOf('ann')]).toEqual(['b', undefined]);
});

it('leads recipients to no web site that does not exist', async () => {
  const icon = 'https://kestova.example/signature-assets/fb.gif';
  const body = `<a href="https://kestova.example/">Quenby</a>
    <a href="https://facebook.com/ann"><img src="${icon}" alt="Facebook" style="border:0"></a>`;
  await open({ signatures: { a: signature('a', { body }) } });
  expect(SignatureStore.selectedSignature()!.body).toMatch(
    /^Quenby\s+<a href="https:\/\/facebook\.com\/ann">Facebook<\/a>$/,
  );
});

it('follows what other windows save', async () => {
  await open({ signatures: { a: signature('a') } });
  const triggered = vi.fn();
  SignatureStore.listen(triggered);
  page.config.set('signatures', { c: signature('c') });
  page.config.set('defaultSignatures', { 'ann@example.org': 'c' });
  // The selection stays at a, which the new settings lack, so nothing is selected.
  expect([signerOf('ann'), SignatureStore.selectedSignature()]).toEqual(['c', undefined]);
  expect(triggered).toHaveBeenCalledTimes(2);
});
