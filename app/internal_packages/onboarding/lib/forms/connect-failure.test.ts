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
  provider: 'imap',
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
  expect(outcomeOfFailure(error, attempt)).toBe('show-servers');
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
  const shown = { errorMessage, errorFieldNames, errorLog };
  expect(outcomeOfFailure(error, attempt)).toEqual(shown);
});
