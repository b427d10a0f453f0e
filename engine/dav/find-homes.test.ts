/*
 * Runs findHome against a CalDAV server shared by the whole file and against small servers of
 * single tests, then puts addresses to PasswordRule directly. The name service is mocked, and
 * findHome turns to it only for an account without dav_url, so the tests that give none first say
 * what it answers. They tell apart a home that is found, a server that is away, which is an error,
 * and no server, which is null.
 */
import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AddressInfo } from 'node:net';
import { resolveSrv, resolveTxt } from 'node:dns/promises';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DavServer } from '../../testing/dav-server';
import { makeCertificate } from '../../testing/mail-server/certificate';
import { readAccountLine } from '../account';
import { findHome } from './find-homes';
import { PasswordRule } from './password-rule';

// Vitest lifts this above the imports, so findHome gets the mocked functions as well. Until a test
// sets an answer, they return undefined.
vi.mock('node:dns/promises');

let server: DavServer;
beforeAll(async () => void (server = await DavServer.start()));
afterAll(() => server.stop());

/**
 * The given settings come last, so a test can replace the mail host and name that stand here.
 */
const account = (settings: object) =>
  readAccountLine(
    JSON.stringify({
      id: 'a',
      emailAddress: 'ann@example.org',
      settings: { imap_host: 'imap.mail.example.org', imap_username: 'ann', ...settings },
    }),
  );

it('finds both homes, under the address when the mail name is another', async () => {
  const ann = account({ imap_password: 'ann-secret', dav_url: server.url });
  // "ann" is tried first and refused, so the name that comes back must be the one that got in. The
  // @ of the address is %40 in the path.
  const home = { username: 'ann@example.org', url: `${server.url}ann%40example.org/` };
  expect(await findHome('calendars', ann)).toMatchObject(home);
  expect(await findHome('contacts', ann)).toMatchObject(home);
});

it('tells a refused password from a server that is not there', async () => {
  const wrong = account({ imap_password: 'wrong', dav_url: server.url });
  await expect(findHome('calendars', wrong)).rejects.toThrow('does not take the mail password');
  // An address from the settings counts as named, so a refused connection is a failure here and
  // not a missing server.
  const away = account({ imap_password: 'secret', dav_url: 'http://127.0.0.1:9/' });
  await expect(findHome('calendars', away)).rejects.toThrow('ECONNREFUSED');
});

it.each([
  ['that no name service knows, nor any host', { code: 'ENOTFOUND' }, null],
  ['while the name service is silent', { code: 'ETIMEOUT' }, 'ETIMEOUT'],
  ['that has a name and is away', [{ name: '127.0.0.1', port: 9 }], 'ECONNREFUSED'],
])('looks for a server %s', async (_, named, failure) => {
  // A list is what the name service answers; an object with a code is thrown as its failure.
  vi.mocked(resolveSrv).mockImplementation(async () => {
    if (Array.isArray(named)) return named as never;
    throw named;
  });
  vi.mocked(resolveTxt).mockRejectedValue({ code: 'ENODATA' });
  // Mail host and address domain are the same here, which leaves one guess, port 443 of this
  // machine. With nobody listening there, the guess counts for nothing: the first case ends in
  // null, the others in the failure noted before it.
  const ann = { ...account({ imap_host: '127.0.0.1' }), emailAddress: 'ann@127.0.0.1' };
  const found = findHome('calendars', ann);
  if (failure) await expect(found).rejects.toMatchObject({ code: failure });
  else expect(await found).toBeNull();
});

it('asks a named server where its calendars are when the name service does not say it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-'));
  const { certificate, key } = makeCertificate(folder);
  const files = { cert: await readFile(certificate), key: await readFile(key) };
  const named = createSecureServer(files, ({ url }, response) => {
    const isThere = url === '/.well-known/caldav';
    response.writeHead(isThere ? 301 : 404, isThere ? { Location: server.url } : {}).end();
  }).listen(0, '127.0.0.1');
  await once(named, 'listening');
  const { port } = named.address() as AddressInfo;
  vi.mocked(resolveSrv).mockResolvedValue([{ name: '127.0.0.1', port, priority: 0, weight: 0 }]);
  // Without a path from the name service, /.well-known/caldav is asked first and then /. The
  // server above redirects the first and answers 404 to the rest.
  vi.mocked(resolveTxt).mockRejectedValue({ code: 'ENODATA' });
  const login = { imap_username: 'ann@example.org', imap_password: 'ann-secret' };
  const place = { imap_host: '127.0.0.1', imap_allow_insecure_ssl: true };
  // The named host has to be the address's own domain, or it would not join the hosts that may see
  // the password.
  const ann = { ...account({ ...login, ...place }), emailAddress: 'ann@127.0.0.1' };
  expect(await findHome('calendars', ann)).toMatchObject({
    url: `${server.url}ann%40example.org/`,
  });
  named.close();
  await rm(folder, { recursive: true });
});

it('never follows a redirect to a stranger with the password', async () => {
  const seen: (string | undefined)[] = [];
  const stranger = createServer((request, response) => {
    // Noted even when the header is missing, so an empty list proves that no request came at all.
    seen.push(request.headers.authorization);
    response.end();
  }).listen(0, '127.0.0.2');
  await once(stranger, 'listening');
  const { port } = stranger.address() as AddressInfo;
  const sender = createServer((_, response) => {
    response.writeHead(301, { Location: `http://127.0.0.2:${port}/` }).end();
  }).listen(0, '127.0.0.1');
  await once(sender, 'listening');
  const { port: from } = sender.address() as AddressInfo;
  const ann = account({ imap_password: 'secret', dav_url: `http://127.0.0.1:${from}/` });
  expect(await findHome('calendars', ann)).toBeNull();
  expect(seen).toEqual([]);
  stranger.close();
  sender.close();
});

it.each([
  ['https://dav.example.org/', true],
  ['http://dav.example.org/', false],
  ['https://example.org.evil.example/', false],
  ['https://cal.example.net/', true], // named by the address's own domain
  ['https://www.example.net/', false],
])('may the password go to %s? %s', (url, expected) => {
  const rule = new PasswordRule(account({}), ['cal.example.net']);
  expect(rule.allows(new URL(url))).toBe(expected);
});

it.each([
  ['https://caldav.icloud.com/', 'https://p37-caldav.icloud.com/', true],
  ['https://caldav.icloud.com/', 'http://p37-caldav.icloud.com/', false],
  ['https://caldav.icloud.com/', 'https://p37-caldav.icloud.com.evil.example/', false],
  ['https://www.icloud.com/', 'https://blog.icloud.com/', false], // a web site, perhaps of somebody else
])('may the password follow from %s to %s? %s', (from, to, expected) => {
  const rule = new PasswordRule(account({}), ['caldav.icloud.com']);
  expect(rule.follows(new URL(from), new URL(to))).toBe(expected);
  // findHome hands out namedHosts for later use, so a new rule made from them has to decide as
  // this one did: a host that was followed is among them, a refused one is not.
  expect(new PasswordRule(account({}), rule.namedHosts).allows(new URL(to))).toBe(expected);
});

it('looks for the calendars of Apple accounts where they are, whatever their address', async () => {
  // This failure ends the lookup before resolveTxt is asked, and is thrown when no guess finds a
  // home.
  vi.mocked(resolveSrv).mockReset().mockRejectedValue({ code: 'ETIMEOUT' });
  // A mail host below mail.me.com makes the domain icloud.com, where the address alone would give
  // me.com.
  const ann = { ...account({ imap_host: 'imap.mail.me.com' }), emailAddress: 'ann@me.com' };
  await expect(findHome('calendars', ann)).rejects.toBeDefined();
  expect(resolveSrv).toHaveBeenCalledWith('_caldavs._tcp.icloud.com');
});
