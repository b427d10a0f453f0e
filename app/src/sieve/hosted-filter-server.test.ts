import { afterEach, expect, it, vi } from 'vitest';
import { hostedFilterServer } from './hosted-filter-server';

vi.mock('../config/service-root', () => ({ rootURLForServer: () => 'https://service' }));
afterEach(() => vi.unstubAllGlobals());

it('has the hosted service speak with the mail server', async () => {
  const identity = { value: '{}' };
  const answers = [
    Response.json({
      capabilities: 'fileinto',
      activeScript: 'keep;',
      scripts: [
        { name: 'mine', active: true },
        { name: 'old', active: false },
      ],
      quenbyExists: true,
      quenbyScript: 'stop;',
    }),
    Response.json({}),
    new Response('Line 3 is wrong', { status: 422 }),
    new Response('', { status: 502 }),
  ];
  const fetch = vi.fn(async (..._request: unknown[]) => answers.shift()!);
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', { getItem: () => identity.value });
  expect(() => hostedFilterServer('ann')).toThrow('Not signed in.');

  identity.value = '{"token":"secret"}';
  const server = hostedFilterServer('ann');
  expect(await server.state()).toEqual({
    capabilities: 'fileinto',
    activeScript: 'keep;',
    inactiveScripts: ['old'],
    runsQuenbyScript: true,
    quenbyScript: 'stop;',
  });
  await server.removeFilters(['f1']);
  const [address, options] = fetch.mock.lastCall as [string, RequestInit];
  expect(address).toBe('https://service/mail/ann/sieve');
  expect(options).toMatchObject({ method: 'POST', body: '{"filterIds":["f1"]}' });
  expect(Object.fromEntries(options.headers as Headers)).toEqual({
    authorization: `Basic ${btoa('secret:')}`,
    'content-type': 'application/json',
  });
  await expect(server.publish('keep;')).rejects.toThrow('publish: HTTP 422 Line 3 is wrong');
  await expect(server.state()).rejects.toMatchObject({ status: 502 });
});
