import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => vi.unstubAllEnvs());

it.each([
  // where the service runs, the account's mail server, and whether it is the service
  ['http://127.0.0.1:5101', 'localhost', 5993, true],
  ['http://127.0.0.1:5101', 'localhost', 1143, false], // a bridge to an encrypted mail provider
  ['https://mail.example.org', 'Link.mail.example.org', 993, true],
  ['https://mail.example.org', 'localhost', 993, false],
  ['', 'localhost', 993, false],
])('with a service at "%s" takes %s:%i for it: %s', async (service, imap_host, imap_port, is) => {
  vi.stubEnv('QUENBY_SERVICE', service);
  vi.resetModules();
  const { isKestovaHosted } = await import('./is-kestova-hosted');
  expect(isKestovaHosted({ settings: { imap_host, imap_port } })).toBe(is);
});
