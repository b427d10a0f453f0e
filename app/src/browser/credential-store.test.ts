import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostSecrets } from '../../../host/contract';
import { OtherKey } from '../../../host/secrets/secret-store';
import type { StoredCredentials } from './config-persistence-manager';
import { CredentialStore } from './credential-store';

/** A keyring that can lose its key, and be locked. */
class Keyring implements HostSecrets {
  key = 'old';
  isLocked = false;
  questions = 0;
  isThere = true;

  isAvailable = async () => this.isThere;

  async encrypt(text: string) {
    // Whoever wants to encrypt is asked to unlock it.
    this.isLocked = false;
    return Buffer.from(`${this.key}:${text}`);
  }

  async decrypt(bytes: Uint8Array) {
    const [key, ...text] = Buffer.from(bytes).toString().split(':');
    if (this.isLocked) throw new Error(`Refused ${++this.questions} times`);
    if (key !== this.key) throw new OtherKey('The key does not fit');
    return text.join(':');
  }
}

let config: { settings: StoredCredentials; setCredentials(stored: StoredCredentials): void };
let keyring: Keyring;
let store: CredentialStore;

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  keyring = new Keyring();
  config = {
    settings: {},
    setCredentials(stored) {
      // As it comes back from the file.
      this.settings = JSON.parse(JSON.stringify({ ...this.settings, ...stored }));
    },
  };
  store = new CredentialStore(config, keyring);
});
afterEach(() => vi.restoreAllMocks());

it('loses nothing when several windows store secrets at the same time', async () => {
  await Promise.all([
    store.change({ set: { 'a-imap': '1', 'a-smtp': '2' } }),
    store.change({ set: { 'b-imap': '3' } }),
    store.change({ set: { 'Quenby Account': '4' }, remove: ['a-smtp'] }),
  ]);
  expect(await store.read()).toEqual({ 'a-imap': '1', 'b-imap': '3', 'Quenby Account': '4' });
  expect(JSON.stringify(config.settings)).not.toContain('imap');
});

it('goes on after a change that failed', async () => {
  keyring.isThere = false;
  const failed = store.change({ set: { a: '1' } });
  const next = store.change({ set: { b: '2' } });
  await expect(failed).rejects.toThrow(/encryption is not available.* such as GNOME Keyring/);
  await expect(next).rejects.toThrow();
  keyring.isThere = true;
  await store.change({ set: { c: '3' } });
  expect(await store.read()).toEqual({ c: '3' });
});

it('keeps what it cannot read beside the new secrets', async () => {
  await store.change({ set: { a: 'precious' } });
  const unreadable = config.settings.credentials;
  keyring.key = 'new';
  expect(await store.read()).toEqual({});
  await store.change({ set: { b: '2' } });
  await store.change({ set: { c: '3' } });
  expect(config.settings.unreadableCredentials).toEqual([unreadable]);
  expect(await store.read()).toEqual({ b: '2', c: '3' });
});

it('does not take a locked keyring for a lost key', async () => {
  await store.change({ set: { a: '1' } });
  keyring.isLocked = true;
  await store.change({ set: { b: '2' } });
  expect(await store.read()).toEqual({ a: '1', b: '2' });
});

it('knows the passwords on each of two desktops, whose keyrings differ', async () => {
  await store.change({ set: { a: 'gnome', b: '1' } });
  keyring.key = 'kde';
  await store.change({ set: { a: 'kde' } });
  keyring.key = 'old';
  expect(await store.read()).toEqual({ a: 'gnome', b: '1' });
  await store.change({ set: { c: '2' }, remove: ['b'] });
  expect(await store.read()).toEqual({ a: 'gnome', c: '2' });
  keyring.key = 'kde';
  await store.change({ set: { d: '3' } });
  expect(await store.read()).toEqual({ a: 'kde', d: '3' });
  expect(config.settings.unreadableCredentials).toHaveLength(1);

  keyring.isLocked = true;
  expect(await store.read()).toEqual({});
  expect(keyring.questions).toBe(1);
});
