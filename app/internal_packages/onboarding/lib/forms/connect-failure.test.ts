import { expect, it, vi } from 'vitest';
import { DrovanError } from '../../../../src/drovan/run-outcome';
import { outcomeOfFailure, type ConnectAttempt } from './connect-failure';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/drovan/run-outcome')),
  ...(await import('../../../../src/intl')),
}));

/** As somebody sees them whose language is German. */
const wrongPassword = (service: string) =>
  new DrovanError(
    `Anmeldung fehlgeschlagen (${service})`,
    'NO sorry',
    `Authentication Error - Check your username and password. (${service})`,
  );
const noConnection = new DrovanError('Nicht erreichbar', 'timeout', 'Connection Error');

const basicPage: ConnectAttempt = {
  isBasicPage: true,
  isReconnecting: false,
  isOtherProvider: true,
  account: {
    provider: 'imap',
    emailAddress: 'ann@example.org',
    settings: { imap_host: 'imap.example.org', smtp_host: 'smtp.example.org' },
    mailHosts: ['mx.example.org'],
  },
  setupProvider: { note: 'Use your password.' } as ConnectAttempt['setupProvider'],
};
const serverPage = { ...basicPage, isBasicPage: false };

it.each([
  ['the servers that were found do not answer', noConnection, basicPage],
  [
    'a known account cannot sign in at the hosted service',
    wrongPassword('IMAP'),
    { ...basicPage, isReconnecting: true, isOtherProvider: false },
  ],
])('shows the servers when %s', (_case, error, attempt) => {
  const { showsServers, failure } = outcomeOfFailure(error, attempt);
  expect(showsServers).toBe(true);
  // Or nobody would know why they are there.
  expect(failure.errorMessage).toBe(error.message);
});

it.each([
  [/its own sign-in page/, 'imap', 'outlook.office365.com', 'ann@example.org', []],
  [/its own sign-in page/, 'smtp', 'smtp-mail.outlook.com', 'ann@hotmail.com', []],
  // Only filtered there.
  [/ app password /, 'imap', 'imap.firm.com', 'ann@firm.com', ['firm.mail.protection.outlook.com']],
  [/your Apple account/, 'imap', 'imap.mail.me.com', 'ann@family.org', ['mx01.mail.icloud.com']],
  [/ app password /, 'imap', 'imap.mail.me.com', 'ann@me.com', ['mx01.mail.icloud.com']],
  [/Bridge” has to run/, 'imap', '127.0.0.1', 'ann@proton.me', []],
  [/Bridge” has to run/, 'imap', '127.0.0.1', 'ann@family.org', ['mail.protonmail.ch']],
  [/ app password /, 'imap', '127.0.0.1', 'ann@example.org', []],
])('says %s when %s at %s refuses %s', (words, protocol, host, emailAddress, mailHosts) => {
  const settings = { [`${protocol}_host`]: host, [`${protocol}_username`]: emailAddress };
  const account = { provider: 'imap', emailAddress, settings, mailHosts };
  const error = wrongPassword(protocol.toUpperCase());
  const { showsServers, failure } = outcomeOfFailure(error, { ...basicPage, account });
  expect(showsServers).toBe(false);
  expect(failure.errorMessage).toMatch(words);
});

it.each([
  [/^If your mailbox is at Microsoft 365/, 'imap.firm.com', 'firm.mail.protection.outlook.com'],
  [/Bridge” has to run/, '127.0.0.1', 'mail.protonmail.ch'],
])('says %s when %s does not answer', (words, imap_host, mailHost) => {
  const settings = { imap_host };
  const mailHosts = [mailHost];
  const account = { provider: 'imap', emailAddress: 'ann@firm.com', settings, mailHosts };
  const { showsServers, failure } = outcomeOfFailure(noConnection, { ...basicPage, account });
  expect(showsServers).toBe(true);
  expect(failure.errorMessage).toMatch(words);
});

it.each([
  [
    'advice for a wrong password',
    wrongPassword('IMAP'),
    basicPage,
    expect.stringMatching(/^Could not sign in\. .* app password/),
    ['settings.imap_username', 'settings.imap_password'],
    'Use your password.\n\nAnmeldung fehlgeschlagen (IMAP)\n\nNO sorry',
  ],
  [
    'the fields of the server that refuses',
    wrongPassword('SMTP'),
    serverPage,
    'Anmeldung fehlgeschlagen (SMTP)',
    ['settings.smtp_username', 'settings.smtp_password'],
    'Use your password.\n\nNO sorry',
  ],
  [
    'the way to the site at which the person has to sign in first',
    new DrovanError(
      'Bitte im Browser anmelden',
      'NO Web login required',
      'The server said you must sign in via your webmail.',
    ),
    basicPage,
    'Bitte im Browser anmelden',
    [],
    'Use your password.\n\nNO Web login required',
  ],
  [
    'what went wrong, and no field',
    noConnection,
    serverPage,
    'Nicht erreichbar',
    [],
    'Use your password.\n\ntimeout',
  ],
])('gives %s', (_case, error, attempt, errorMessage, errorFieldNames, errorLog) => {
  const failure = { errorMessage, errorFieldNames, errorLog };
  expect(outcomeOfFailure(error, attempt)).toEqual({ showsServers: false, failure });
});
