import { readAccountLine, type ServerLogin } from '../../engine/account';
import type { NewMailbox } from './mailboxes';

/** The account line of an engine. */
export function engineAccount({ id, emailAddress, displayName, settings }: NewMailbox): object {
  return {
    id,
    emailAddress,
    name: displayName,
    // Also for services with labels: the browser client expects folders.
    provider: 'imap',
    settings: { ...settings, todo_sync: true },
    __cls: 'Account',
  };
}

/** As the engine reads it from that line. */
export function serverLogin(mailbox: NewMailbox, service: 'imap' | 'smtp'): ServerLogin {
  return readAccountLine(JSON.stringify(engineAccount(mailbox)))[service];
}
