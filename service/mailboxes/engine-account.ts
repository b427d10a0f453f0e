import { readAccountLine, type ServerLogin } from '../../engine/account';
import type { NewMailbox } from './mailboxes';

/** The account line of an engine. */
export function engineAccount({ id, emailAddress, displayName, settings }: NewMailbox): object {
  // As Dovecot writes it. Calendars are looked for at the domain's web site as well, which must not see that password.
  const isOfMasterUser = String(settings.imap_username).includes('*');
  return {
    id,
    emailAddress,
    name: displayName,
    // Also for services with labels: the browser client expects folders.
    provider: 'imap',
    settings: { ...settings, todo_sync: true, ...(isOfMasterUser && { mail_only: true }) },
    __cls: 'Account',
  };
}

/** As the engine reads it from that line. */
export function serverLogin(mailbox: NewMailbox, service: 'imap' | 'smtp'): ServerLogin {
  return readAccountLine(JSON.stringify(engineAccount(mailbox)))[service];
}
