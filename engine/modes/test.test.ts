/*
 * Runs the engine's test mode against the mail servers of a test bed and compares the exit code,
 * the error key and the server that is named. The cases start from an account that works and
 * change a few settings, so an outcome can be traced to them.
 */
import { describe, expect, it } from 'vitest';
import { engineAccount } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';

const bed = new EngineBed();

async function outcomeOf(settings: Readonly<Record<string, unknown>>): Promise<object> {
  const account = engineAccount(bed.server, undefined, settings);
  const { code, final, standardError } = await (await bed.start(account, 'test')).ended;
  // Also for runs that fail: the error belongs in the final object.
  expect(standardError).toBe('');
  const result = JSON.parse(final) as { error?: string; error_service?: string };
  return { code, error: result.error, service: result.error_service };
}

describe('an account that is being set up', () => {
  it('works, also with encryption', async () => {
    // A success prints neither key, so both read as undefined.
    const works = { code: 0, error: undefined, service: undefined };
    expect(await outcomeOf({})).toEqual(works);
    // The allow flags matter: STARTTLS to the IMAP server without its flag is a case below and
    // ends in ErrorCertificate.
    const encrypted = {
      imap_security: 'STARTTLS',
      imap_allow_insecure_ssl: true,
      smtp_security: 'SSL / TLS',
      smtp_port: bed.server.smtp.tlsPort,
      smtp_allow_insecure_ssl: true,
    };
    expect(await outcomeOf(encrypted)).toEqual(works);
  });

  it('tells what is wrong, and with which server', async () => {
    const { imap, smtp } = bed.server;
    const cases: [Readonly<Record<string, unknown>>, string, string][] = [
      [{ imap_password: 'wrong' }, 'ErrorAuthentication', 'imap'],
      [{ smtp_password: 'wrong' }, 'ErrorAuthentication', 'smtp'],
      [{ imap_host: 'no-such-host.invalid' }, 'ErrorConnection', 'imap'],
      [{ smtp_port: 9 }, 'ErrorConnection', 'smtp'],
      [{ imap_host: '' }, 'ErrorNoValidServerFound', 'imap'],
      [{ imap_security: 'STARTTLS' }, 'ErrorCertificate', 'imap'],
      [{ imap_security: 'SSL / TLS', imap_port: imap.tlsPort }, 'ErrorCertificate', 'imap'],
      [{ imap_security: 'SSL / TLS' }, 'ErrorTLSNotAvailable', 'imap'],
      [{ smtp_security: 'SSL / TLS' }, 'ErrorTLSNotAvailable', 'smtp'],
      [{ smtp_security: 'STARTTLS' }, 'ErrorCertificate', 'smtp'],
      [{ imap_port: smtp.port }, 'ErrorParse', 'imap'],
    ];
    // The cases run at the same time, each in an engine of its own; Promise.all keeps their order,
    // so each outcome meets its own case.
    const outcomes = await Promise.all(cases.map(([settings]) => outcomeOf(settings)));
    expect(outcomes).toEqual(cases.map(([, error, service]) => ({ code: 1, error, service })));
  }, 40_000);
});

describe('a server without encryption', () => {
  const plain = new EngineBed({ imap: { tls: false }, smtp: { tls: false } });

  // STARTTLS that is asked for but not offered has to end the run, not lead to a login without
  // encryption.
  it.each(['imap', 'smtp'] as const)('is not spoken to in clear by %s', async service => {
    const account = engineAccount(plain.server, undefined, { [`${service}_security`]: 'STARTTLS' });
    const { final } = await (await plain.start(account, 'test')).ended;
    expect(JSON.parse(final)).toMatchObject({
      error: 'ErrorStartTLSNotAvailable',
      error_service: service,
    });
  });
});
