/*
 * Checks an account's settings by logging in to its IMAP server and then verifying its SMTP
 * server, without sending a letter. A failure is wrapped with the server it belongs to, which the
 * final object then names. The two are tried in turn, so when both are wrong only the IMAP error
 * is told.
 */
import { createTransport } from 'nodemailer';
import { readAccountLine, type Account } from '../account';
import { ImapSession } from '../connection/imap-session';
import { KeyedError } from '../error-keys';
import { assignRoles } from '../folders/folder-roles';
import { ClientInput } from '../line-protocol';
import { EngineLog } from '../log';
import { smtpOptions } from '../sending/smtp-options';
import type { Mode } from './run';
import { ServiceError } from './service-error';

/** Tries the settings of an account that is being set up. */
export const test: Mode = async ({ configDir, verbose }) => {
  const line = await new ClientInput(process.stdin).next();
  const account = readAccountLine(line ?? '');
  const log = EngineLog.ofAccount(configDir, account);
  await tryImap(account, log, verbose).catch(error => {
    throw new ServiceError('imap', error);
  });
  await trySmtp(account).catch(error => {
    throw new ServiceError('smtp', error);
  });
  return {};
};

async function tryImap(account: Account, log: EngineLog, verbose: boolean): Promise<void> {
  const session = await ImapSession.open(account.imap, { log, name: 'test', verbose });
  try {
    const roles = assignRoles(await session.list(false), new Map());
    // A login that works is not enough: one of the listed folders has to get the inbox role.
    if (![...roles.values()].includes('inbox')) {
      throw new KeyedError('ErrorInvalidAccount', 'The account has no inbox');
    }
  } finally {
    session.close();
  }
}

async function trySmtp(account: Account): Promise<void> {
  // Nodemailer falls back to localhost when it gets no host.
  if (!account.smtp.host) throw new KeyedError('ErrorNoValidServerFound', 'No SMTP server is set');
  const transport = createTransport(smtpOptions(account.smtp));
  try {
    await transport.verify();
  } finally {
    transport.close();
  }
}
