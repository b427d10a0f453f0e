/*
 * Checks SecretStore against a secret service on session buses that the tests start. `use` puts
 * the bus's address into the environment, so it has to run before a store's first question. New
 * stores play the part of a restarted program: they hold no keys yet and must read them from the
 * keyring. The last group adds a display, on which the keyring's window asks for the password.
 */
import { execFile } from 'node:child_process';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../../testing/display';
import { startSessionBus, type SessionBus } from '../../testing/session-bus';
import { SessionBus as BusConnection } from '../session-bus';
import { SecretStore } from './secret-store';

const PASSWORDS = '{"ann@example.com-imap":"pässword"}';

function use(bus: SessionBus | { address: string }) {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
}

afterEach(() => {
  vi.unstubAllEnvs();
});

describe('with an unlocked keyring', () => {
  let bus: SessionBus;
  beforeEach(async () => use((bus = await startSessionBus())));
  afterEach(() => bus.stop());

  it('gives back after a restart what it encrypted before', async () => {
    const bytes = await new SecretStore().encrypt(PASSWORDS);
    expect(Buffer.from(bytes).includes('example')).toBe(false);
    expect(await new SecretStore().decrypt(bytes)).toBe(PASSWORDS);
  });

  it('reads what two instances encrypted that made their keys at the same moment', async () => {
    const stores = [new SecretStore(), new SecretStore()];
    // Each store may find the keyring empty and make a key. Both entries stay, and `decrypt` tries
    // one key after another until the authentication tag fits.
    const sealed = await Promise.all(stores.map((store, i) => store.encrypt(`text ${i}`)));
    const later = new SecretStore();
    expect(await Promise.all(sealed.map(bytes => later.decrypt(bytes)))).toEqual([
      'text 0',
      'text 1',
    ]);
  });

  it('refuses bytes that were changed', async () => {
    const store = new SecretStore();
    const bytes = await store.encrypt(PASSWORDS);
    // Two bytes of format and twelve of nonce come first, so byte 20 is the seventh of the
    // encrypted text. The format check still passes; the authentication tag no longer fits.
    bytes[20]! ^= 1;
    await expect(store.decrypt(bytes)).rejects.toThrow('does not fit');
  });

  it('says within two seconds that a service which hangs is not available', async () => {
    const store = new SecretStore();
    expect(await store.isAvailable()).toBe(true);
    // A stopped process stays connected but silent, so the time limit has to end the question.
    // This store has encrypted nothing so far: with keys loaded, `isAvailable` would say true
    // without asking.
    bus.keyringProcess!.kill('SIGSTOP');
    const begin = Date.now();
    expect(await store.isAvailable()).toBe(false);
    expect(Date.now() - begin).toBeLessThan(2500);
    bus.keyringProcess!.kill('SIGCONT');
    expect(await store.isAvailable()).toBe(true);
  });
});

describe('without a keyring', () => {
  it.each([
    ['a bus without a secret service', () => startSessionBus({ keyring: false })],
    ['no bus', async () => ({ address: 'unix:path=/nowhere', stop: async () => {} })],
  ])('%s: says so and encrypts nothing', async (_case, start) => {
    const bus = await start();
    use(bus);
    const store = new SecretStore();
    expect(await store.isAvailable()).toBe(false);
    await expect(store.encrypt(PASSWORDS)).rejects.toThrow();
    await bus.stop();
  });
});

describe('with a locked keyring', () => {
  let display: TestDisplay;
  let bus: SessionBus;
  beforeEach(async () => {
    display = await startDisplay();
    use((bus = await startSessionBus({ display: display.name })));
  });
  afterEach(async () => {
    await bus.stop();
    await display.stop();
  });

  it('asks for its password, again after a refusal', async () => {
    const bytes = await new SecretStore().encrypt(PASSWORDS);
    await lockKeyring(bus);

    // `untilAskable` is awaited before the prompt, so its failure comes out of `decrypt` and the
    // person is not asked.
    const unseen = new SecretStore(() => Promise.reject(new Error('No window yet')));
    await expect(unseen.decrypt(bytes)).rejects.toThrow('No window yet');

    const store = new SecretStore();
    expect(await store.isAvailable()).toBe(true);
    // The expectation is attached before any key is pressed, so the rejection is already handled
    // when it comes. A refusal also clears the store's keys, which lets the same store ask again
    // below.
    const refused = expect(store.decrypt(bytes)).rejects.toThrow('Unlock it');
    await pressUntil(refused, display, ['key', 'Escape']);

    const opened = expect(store.decrypt(bytes)).resolves.toBe(PASSWORDS);
    await pressUntil(opened, display, ['key', ...bus.password, 'Return']);
  });
});

async function lockKeyring(bus: SessionBus) {
  const connection = await BusConnection.connect(bus.address);
  await connection.call({
    destination: 'org.freedesktop.secrets',
    path: '/org/freedesktop/secrets',
    interface: 'org.freedesktop.Secret.Service',
    member: 'Lock',
    signature: 'ao',
    body: [['/org/freedesktop/secrets/collection/login']],
  });
  connection.close();
}

/** The question's window takes keys only some time after it has appeared: repeats them. */
async function pressUntil(answered: Promise<void>, display: TestDisplay, keys: readonly string[]) {
  let isAnswered = false;
  const done = answered.finally(() => (isAnswered = true));
  const env = { ...process.env, DISPLAY: display.name };
  while (!isAnswered) {
    // A rejection of `done` ends the loop here as well. Otherwise the keys are pressed again after
    // another 700 ms.
    await Promise.race([done, setTimeout(700)]);
    if (!isAnswered) await promisify(execFile)('xdotool', keys, { env });
  }
  await done;
}
