import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import {
  PageInProcess,
  eventually,
  type PageOptions,
  removePagePrograms,
} from '../../../../testing/page-in-process';

let page: PageInProcess;
let IdentityStore: typeof import('./identity-store').IdentityStore;
const triggered = vi.fn();

async function open(options: PageOptions = {}) {
  vi.resetModules();
  page = await PageInProcess.open(options);
  ({ IdentityStore } = await import('./identity-store'));
  IdentityStore.listen(triggered);
}
afterAll(removePagePrograms);
afterEach(async () => {
  triggered.mockClear();
  await page.close();
});

it('keeps the token with the secrets, and knows it again after a start', async () => {
  await open();
  expect(IdentityStore.identity()).toBeNull();
  await IdentityStore.saveIdentity({ id: 'i', firstName: 'Ann', token: 'secret' });
  expect(page.config.get('identity')).toEqual({ id: 'i', firstName: 'Ann' });
  expect(page.secrets).toEqual({ 'Quenby Account': 'secret' });
  await eventually(() => expect(triggered).toHaveBeenCalled());

  await IdentityStore.saveIdentity({ id: 'i', firstName: 'Annie' });
  expect(IdentityStore.identity()).toEqual({ id: 'i', firstName: 'Annie', token: 'secret' });
  const copy = IdentityStore.identity() as { firstName: string };
  copy.firstName = 'Bob';
  expect(IdentityStore.identity()!.firstName).toBe('Annie');
});

it('follows other windows, and is not fooled by a token that comes late', async () => {
  await open({ settings: { identity: { id: 'i' } }, secrets: { 'Quenby Account': 'secret' } });
  await eventually(() => expect(IdentityStore.identityId()).toBe('i'));
  expect(IdentityStore.identity()).toEqual({ id: 'i', token: 'secret' });
  const other = page.configOfWindow();
  other.set('identity', { id: 'j' });
  other.set('identity', null);
  await new Promise(resolve => setTimeout(resolve, 10));
  expect(IdentityStore.identity()).toBeNull();
});

it('signs out, also at the service, and starts the program anew', async () => {
  const asked: string[] = [];
  const service = createServer(({ method, url, headers }, response) => {
    asked.push(`${method} ${url} ${headers.authorization}`);
    response.end('{}');
  }).listen(0, '127.0.0.1');
  await once(service, 'listening');
  await open({ settings: { identity: { id: 'i' } }, secrets: { 'Quenby Account': 'secret' } });
  const { IDENTITY_ROOTS } = await import('../../config/service-addresses');
  const { port } = service.address() as AddressInfo;
  Object.assign(IDENTITY_ROOTS, { production: `http://127.0.0.1:${port}` });
  const { Actions } = await import('../actions');
  Actions.logoutQuenbyIdentity();
  await eventually(() =>
    expect(page.sent).toEqual([['application:relaunch'], ['command', 'application:quit']]),
  );
  expect(page.secrets).toEqual({});
  expect(page.config.get('identity')).toBeFalsy();
  expect(asked).toEqual([`POST /v1/auth/logout Basic ${btoa('secret:')}`]);
  service.close();
});

it('leads to pages of the service', async () => {
  await open();
  expect(await IdentityStore.fetchSingleSignOnURL('/plans')).toMatch(/^https:\/\/[^/]+\/plans$/);
  await expect(IdentityStore.fetchSingleSignOnURL('plans')).rejects.toThrow(
    'fetchSingleSignOnURL: path must start with a leading slash.',
  );
});
